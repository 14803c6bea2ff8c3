/** What lies above a page: the keypad, dialogs, sheets and toasts. */
import { useEffect, useRef, useState } from 'react';

import { ValueEdit, type ValueQuestion } from '../../src/devices/kit/entry/ValueEdit';
import { ValueEditDialog } from '../../src/devices/kit/entry/ValueEditDialog';
import { alert } from '../../src/shell/alerts';
import { Button } from '../../src/widgets/buttons/Button';
import { WenDuKeyboard } from '../../src/widgets/keypad/WenDuKeyboard';
import { ChoiceDialog } from '../../src/widgets/overlay/ChoiceDialog';
import { CustomModal, WaitModal, type WaitModalHandle } from '../../src/widgets/overlay/dialogs';
import { toast } from '../../src/widgets/overlay/overlays';
import { Sheet } from '../../src/widgets/overlay/Sheet';
import { SliderDialog, ValueDialog } from '../../src/widgets/overlay/valueDialogs';
import { Picture } from '../../src/widgets/Picture';
import { Text } from '../../src/widgets/Text';
import { exhibit, type Exhibit } from '../exhibit';
import { Opened, Owner, told } from '../owner';

/**
 * The values stay numbers and only the labels are text, so the choice `marked: 19200` equals the
 * value of the second rate.
 */
const rates = [9600, 19200, 115200].map(value => ({ label: String(value), value }));

const answer = { onConfirm: told('onConfirm'), onCancel: told('onCancel') };

/**
 * Choices must be plain values, so callbacks, icons and lists are chosen by a word and created in
 * `render`: "closes" becomes `close`, and "none" becomes `undefined`. WenDuKeyboard gets no
 * `visible` prop, so it is mounted only while it is open, whereas most dialogs stay mounted and
 * are told by `visible`. For ValueEditDialog, choosing a limit also turns the slider on: with
 * `sliderLowerLimit` 310, `showSlider` false becomes true. The key there changes with the choices,
 * because Edited reads them only when it mounts.
 */
export const dialogs: Exhibit[] = [
  exhibit(
    'WenDuKeyboard',
    {
      value: ['26.5', '', '0'],
      unit: ['℃', 'Hz', '%'],
      units: ['none', 'Hz and KHz'],
      confirmText: [undefined, 'Next'],
      allowNegative: [false, true],
      decimalPlaces: [undefined, 0, 1],
      maxIntegerDigits: [undefined, 5],
      frequency: [false, true],
    },
    ({ units, ...chosen }) => (
      <Opened>
        {(visible, close) =>
          visible ? (
            <WenDuKeyboard
              {...chosen}
              title="Set"
              units={units === 'none' ? undefined : ['Hz', 'KHz']}
              onConfirm={(...entry) => {
                // The keypad's arguments are passed on unchanged, however many there are, before
                // the keypad is unmounted by `close`.
                told('onConfirm')(...entry);
                close();
              }}
              onClose={(...entry) => {
                told('onClose')(...entry);
                close();
              }}
            />
          ) : null
        }
      </Opened>
    ),
  ),
  exhibit(
    'CustomModal',
    {
      title: ['Delete?', 'What is to become of the timers of this device when it is deleted?'],
      buttonAlone: [undefined, 'Close'],
      danger: [false, true],
      busy: [false, true],
      onOutside: ['none', 'closes'],
      titleCloses: [false, true],
    },
    ({ onOutside, ...chosen }) => (
      <Opened>
        {(visible, close) => (
          <CustomModal
            {...chosen}
            {...answer}
            visible={visible}
            button1="No"
            button2="Yes"
            onCancel={close}
            onOutside={onOutside === 'closes' ? close : undefined}
            onBack={close}
          >
            It can be added again.
          </CustomModal>
        )}
      </Opened>
    ),
  ),
  exhibit('alert', { buttons: ['yes and no', 'one'], danger: [false, true] }, ({ buttons, danger }) => (
    <Button
      text="alert"
      onPress={() => {
        // `danger` is set on this button alone, so with two buttons "No" keeps its plain look and
        // only "Yes" changes.
        const yes = { text: 'Yes', danger, onPress: told('onPress') };
        // "Yes" is the last button in both forms. "No" has no `onPress`, so choosing it reports
        // nothing here.
        alert('Delete?', 'It can be added again.', buttons === 'one' ? [yes] : [{ text: 'No' }, yes]);
      }}
    />
  )),
  exhibit('toast', { ms: [1000, 3000], place: ['middle', 'top'] }, ({ ms, place }) => (
    <Button text="toast" onPress={() => toast('Saved', ms, place)} />
  )),
  exhibit('WaitModal', {}, () => <Opened>{(visible, close) => <Waiting visible={visible} onClose={close} />}</Opened>),
  exhibit('ChoiceDialog', { marked: [undefined, 19200], titleCloses: [false, true] }, chosen => (
    <Opened>
      {(visible, close) => (
        <ChoiceDialog
          {...chosen}
          visible={visible}
          title="Baud rate"
          choices={rates}
          onChoice={value => {
            // Receives the `value` of the chosen rate, such as the number 19200, and not its
            // label. ChoiceDialog is controlled by `visible`, so the handler closes it explicitly.
            told('onChoice')(value);
            close();
          }}
          onClose={close}
        />
      )}
    </Opened>
  )),
  exhibit('SliderDialog', { button: [undefined, 'Save'], max: [100, 5], busy: [false, true] }, chosen => (
    <Opened>
      {(visible, close) => (
        <Owner of={3}>
          {(value, keep) => (
            <SliderDialog
              {...chosen}
              visible={visible}
              title="Backlight"
              value={value}
              text={`${value}%`}
              onChange={keep}
              onConfirm={close}
              onClose={close}
            />
          )}
        </Owner>
      )}
    </Opened>
  )),
  exhibit(
    'ValueDialog',
    { button: [undefined, 'Save'], warning: [undefined, 'From 0 to 50'], busy: [false, true] },
    chosen => (
      <Opened>
        {(visible, close) => (
          <Owner of="25.5">
            {(value, keep) => (
              <ValueDialog
                {...chosen}
                visible={visible}
                title="Upper limit"
                field={{ label: 'Temperature', unit: '℃', value, onChangeText: keep }}
                onConfirm={close}
                onClose={close}
              />
            )}
          </Owner>
        )}
      </Opened>
    ),
  ),
  exhibit(
    'ValueEditDialog',
    {
      options: ['none', 'Hz and Khz'],
      title: [undefined, 'Set '],
      text: ['Freq range:310M~580M', undefined],
      inputMaxLength: [6, 2],
      showSlider: [false, true],
      sliderLowerLimit: [undefined, 310],
      sliderTopLimit: [undefined, 580],
    },
    chosen => (
      <Opened>
        {/* It takes its question when it opens. */}
        {(visible, close) =>
          visible && (
            <Edited
              key={JSON.stringify(chosen)}
              {...chosen}
              showSlider={chosen.showSlider || Boolean(chosen.sliderLowerLimit ?? chosen.sliderTopLimit)}
              onClose={close}
            />
          )
        }
      </Opened>
    ),
  ),
  exhibit('Sheet', { onConfirm: ['none', 'closes'], action: ['none', 'adds'] }, ({ onConfirm, action }) => (
    <Opened>
      {(visible, close) => (
        <Sheet
          visible={visible}
          title="Days"
          onClose={close}
          onConfirm={onConfirm === 'closes' ? close : undefined}
          action={
            action === 'adds' ? { label: 'Add', icon: <Picture name="add" />, onPress: told('onPress') } : undefined
          }
        >
          <Text>Monday</Text>
        </Sheet>
      )}
    </Opened>
  )),
];

/**
 * A component of its own, because the ref and the effect are hooks and can't be called in the
 * render callback of an exhibit. WaitModal needs both: `modalShow` says whether it is shown, and
 * the countdown is started through its handle.
 */
function Waiting({ visible, onClose }: { visible: boolean; onClose: () => void }) {
  const modal = useRef<WaitModalHandle>(null);
  // Runs after the commit, when React has already set the ref. It depends on `visible` alone, so a
  // redraw with a new `onClose` doesn't start the countdown again, while opening the modal a
  // second time does.
  useEffect(() => {
    // When `visible` turns false, nothing is called on the handle; the modal learns of it through
    // `modalShow`. If the ref is empty, the call is skipped.
    if (visible) modal.current?.showModalWithCountdown(30);
  }, [visible]);
  return <WaitModal ref={modal} modalShow={visible} onClose={onClose} />;
}

/**
 * Leaves out the parts of the question that Edited fills in itself. `options` comes back as a
 * plain text, because here it is the word chosen in the gallery and not yet the list that
 * ValueEdit takes.
 */
interface EditedProps extends Omit<ValueQuestion, 'name' | 'value' | 'options' | 'onSubmit'> {
  options: string;
  onClose: () => void;
}
function Edited({ options, onClose, ...question }: EditedProps) {
  // The initializer runs only when the component mounts, so one ValueEdit survives all redraws and
  // keeps its state. The other side of this is that later changes to `question`, `options` or
  // `onClose` don't reach it. The exhibit therefore gives Edited a key made of its choices, which
  // mounts a new one when any of them changes.
  const [edit] = useState(() => {
    // `later` ignores what it is given and returns a function that does nothing, so work handed to
    // it is never run in the gallery. `close` is added to the instance itself, which keeps the
    // methods of ValueEdit available, as a spread copy would not.
    const opened = Object.assign(new ValueEdit({ later: () => () => undefined }), { close: onClose });
    // The fixed name and value come after the spread, so they win over anything in `question`. The
    // index becomes the value of each unit: "Hz" is 0 and "Khz" is 1. With "none", `options` is
    // `undefined` and not an empty list.
    opened.init({
      ...question,
      name: 'Frequency',
      value: '433',
      options: options === 'none' ? undefined : ['Hz', 'Khz'].map((label, value) => ({ label, value })),
      // Reports the entry first and then closes. Closing makes `visible` false in the exhibit,
      // which unmounts Edited, so the next opening starts with a new ValueEdit and the value 433
      // again.
      onSubmit(...entry) {
        told('onSubmit')(...entry);
        onClose();
      },
    });
    return opened;
  });
  return <ValueEditDialog edit={edit} />;
}
