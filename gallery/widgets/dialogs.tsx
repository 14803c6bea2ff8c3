/** Demos of everything that opens above a screen: the keypad, dialogs, sheets and toasts. */
import { useEffect, useRef, useState } from 'react';

import { ValueEdit, type ValueEditRequest } from '../../src/devices/kit/entry/ValueEdit';
import { ValueEditDialog } from '../../src/devices/kit/entry/ValueEditDialog';
import { alert } from '../../src/shell/alerts';
import { Button } from '../../src/widgets/buttons/Button';
import { WenDuKeyboard } from '../../src/widgets/keypad/WenDuKeyboard';
import { ChoiceDialog } from '../../src/widgets/overlay/ChoiceDialog';
import { CustomModal, WaitModal, type WaitModalHandle } from '../../src/widgets/overlay/dialogs';
import { toast } from '../../src/widgets/overlay/overlays';
import { Sheet } from '../../src/widgets/overlay/Sheet';
import { SliderDialog, ValueDialog } from '../../src/widgets/overlay/valueDialogs';
import { Icon } from '../../src/widgets/Icon';
import { Text } from '../../src/widgets/Text';
import { createDemo, type WidgetDemo } from '../createDemo';
import { WithOpenButton, WithState, showCall } from '../simulatedScreen';

const baudRates = [9600, 19200, 115200].map(value => ({ label: String(value), value }));

const answerHandlers = { onConfirm: showCall('onConfirm'), onCancel: showCall('onCancel') };

export const dialogs: WidgetDemo[] = [
  createDemo(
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
    ({ units, ...options }) => (
      <WithOpenButton>
        {(visible, close) =>
          visible ? (
            <WenDuKeyboard
              {...options}
              title="Set"
              units={units === 'none' ? undefined : ['Hz', 'KHz']}
              onConfirm={(...entry) => {
                showCall('onConfirm')(...entry);
                close();
              }}
              onTooManyDigits={() => {
                showCall('onTooManyDigits')();
                close();
              }}
              onClose={(...entry) => {
                showCall('onClose')(...entry);
                close();
              }}
            />
          ) : null
        }
      </WithOpenButton>
    ),
  ),
  createDemo(
    'CustomModal',
    {
      title: ['Delete?', 'What should happen to the timers of this device when it is deleted?'],
      buttonAlone: [undefined, 'Close'],
      danger: [false, true],
      busy: [false, true],
      onOutside: ['none', 'closes'],
      closeOnTitlePress: [false, true],
    },
    ({ onOutside, ...options }) => (
      <WithOpenButton>
        {(visible, close) => (
          <CustomModal
            {...options}
            {...answerHandlers}
            visible={visible}
            button1="No"
            button2="Yes"
            onCancel={close}
            onClose={onOutside === 'closes' ? close : undefined}
            onBackKey={close}
          >
            It can be added again.
          </CustomModal>
        )}
      </WithOpenButton>
    ),
  ),
  createDemo('alert', { buttons: ['yes and no', 'one'], danger: [false, true] }, ({ buttons, danger }) => (
    <Button
      text="alert"
      onPress={() => {
        const yesButton = { text: 'Yes', danger, onPress: showCall('onPress') };
        alert('Delete?', 'It can be added again.', buttons === 'one' ? [yesButton] : [{ text: 'No' }, yesButton]);
      }}
    />
  )),
  createDemo('toast', { ms: [1000, 3000], place: ['middle', 'top'] }, ({ ms, place }) => (
    <Button text="toast" onPress={() => toast('Saved', ms, place)} />
  )),
  createDemo('WaitModal', {}, () => (
    <WithOpenButton>{(visible, close) => <WaitModalDemo visible={visible} onClose={close} />}</WithOpenButton>
  )),
  createDemo('ChoiceDialog', { selected: [undefined, 19200], closeOnTitlePress: [false, true] }, options => (
    <WithOpenButton>
      {(visible, close) => (
        <ChoiceDialog
          {...options}
          visible={visible}
          title="Baud rate"
          choices={baudRates}
          onChoice={value => {
            showCall('onChoice')(value);
            close();
          }}
          onClose={close}
        />
      )}
    </WithOpenButton>
  )),
  createDemo('SliderDialog', { button: [undefined, 'Save'], max: [100, 5], busy: [false, true] }, options => (
    <WithOpenButton>
      {(visible, close) => (
        <WithState initial={3}>
          {(value, setValue) => (
            <SliderDialog
              {...options}
              visible={visible}
              title="Backlight"
              value={value}
              valueText={`${value}%`}
              onChange={setValue}
              onConfirm={close}
              onClose={close}
            />
          )}
        </WithState>
      )}
    </WithOpenButton>
  )),
  createDemo(
    'ValueDialog',
    { button: [undefined, 'Save'], warning: [undefined, 'From 0 to 50'], busy: [false, true] },
    options => (
      <WithOpenButton>
        {(visible, close) => (
          <WithState initial="25.5">
            {(value, setValue) => (
              <ValueDialog
                {...options}
                visible={visible}
                title="Upper limit"
                field={{ label: 'Temperature', unit: '℃', value, onChangeText: setValue }}
                onConfirm={close}
                onClose={close}
              />
            )}
          </WithState>
        )}
      </WithOpenButton>
    ),
  ),
  createDemo(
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
    options => (
      <WithOpenButton>
        {/* Created only while it is visible, because the dialog reads its options when it is created. */}
        {(visible, close) =>
          visible && (
            <ValueEditDemo
              key={JSON.stringify(options)}
              {...options}
              showSlider={options.showSlider || Boolean(options.sliderLowerLimit ?? options.sliderTopLimit)}
              onClose={close}
            />
          )
        }
      </WithOpenButton>
    ),
  ),
  createDemo('Sheet', { onConfirm: ['none', 'closes'], action: ['none', 'adds'] }, ({ onConfirm, action }) => (
    <WithOpenButton>
      {(visible, close) => (
        <Sheet
          visible={visible}
          title="Days"
          onClose={close}
          onConfirm={onConfirm === 'closes' ? close : undefined}
          action={
            action === 'adds' ? { label: 'Add', icon: <Icon name="add" />, onPress: showCall('onPress') } : undefined
          }
        >
          <Text>Monday</Text>
        </Sheet>
      )}
    </WithOpenButton>
  )),
];

/** Starts the dialog's countdown when it opens. */
function WaitModalDemo({ visible, onClose }: { visible: boolean; onClose: () => void }) {
  const modal = useRef<WaitModalHandle>(null);
  useEffect(() => {
    if (visible) modal.current?.showModalWithCountdown(30);
  }, [visible]);
  return <WaitModal ref={modal} modalShow={visible} onClose={onClose} />;
}

interface ValueEditDemoProps extends Omit<ValueEditRequest, 'name' | 'value' | 'options' | 'onSubmit'> {
  options: string;
  onClose: () => void;
}
function ValueEditDemo({ options, onClose, ...request }: ValueEditDemoProps) {
  const [edit] = useState(() => {
    // The only parts of a screen that `ValueEdit` uses.
    const screen = { runAfter: () => () => undefined, toast: showCall('toast') };
    const valueEdit = Object.assign(new ValueEdit(screen), { close: onClose });
    valueEdit.init({
      ...request,
      name: 'Frequency',
      value: '433',
      options: options === 'none' ? undefined : ['Hz', 'Khz'].map((label, value) => ({ label, value })),
      onSubmit(...entry) {
        showCall('onSubmit')(...entry);
        onClose();
      },
    });
    return valueEdit;
  });
  return <ValueEditDialog edit={edit} />;
}
