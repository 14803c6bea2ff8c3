/** Shows the current step of pairing two clocks: the request form, the state of the request, or the chat. */
import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { StyleSheet } from 'react-native';

import { CountryField } from '../../../accounts/forms/CountryField';
import { createScreen } from '../../../navigation/createScreen';
import { joinTexts, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { EmptyState } from '../../../widgets/EmptyState';
import { Instruction } from '../../../widgets/Instruction';
import { Field } from '../../../widgets/entry/Field';
import { Card, Page } from '../../../widgets/Page';
import type { IconName } from '../../../widgets/Icon';
import { useDoubleTapGuard } from '../../../widgets/useDoubleTapGuard';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import { ChatView } from './ChatView';
import { Interaction, type Step } from './Interaction';

interface Props {
  screen: Interaction;
}

const ApplyView = observer(({ screen }: Props) => {
  const { state } = screen;
  const usesPhoneNumber = state.textQuHaoInputValue === '+86';
  const apply = useDoubleTapGuard(() => screen.apply()).press;
  return (
    <Page footer={<Button text={t('SW100020')} onPress={apply} />}>
      <Instruction icon="users" text={t('WEATHER未匹配提示')} />
      <Card>
        <CountryField state={state} />
        <Field
          inCard
          last
          icon="phone"
          label={t(usesPhoneNumber ? 'S0000026' : 'SC1000204')}
          keyboardType={usesPhoneNumber ? 'phone-pad' : 'email-address'}
          value={state.phonePad}
          onChangeText={input => (state.phonePad = input)}
          onSubmitEditing={apply}
        />
      </Card>
    </Page>
  );
});

/** Creates a view that only shows the state of the request. `formatText` gets the account of the other user. */
const createStatusView = (icon: IconName, formatText: (account: string) => string, { canCancel = false } = {}) =>
  observer(({ screen }: Props) => (
    <Page footer={canCancel ? <Button text={t('SC10009')} tone="quiet" onPress={() => screen.cancel()} /> : null}>
      <Card style={styles.notice}>
        <EmptyState icon={icon} lines={[formatText(screen.state.linkData.userPhone ?? '')]} />
      </Card>
    </Page>
  ));

const stepViews: Record<Step, ComponentType<Props>> = {
  unknown: observer(({ screen }: Props) => (
    <Page>
      <ListPlaceholder
        list={undefined}
        hasLoadingFailed={screen.state.hasLoadingFailed}
        onRetry={() => void screen.queryDevice()}
      />
    </Page>
  )),
  apply: ApplyView,
  wait: createStatusView('clock', account => joinTexts(t('WEATHER已向账号'), account, t('WEATHER等待对方同意')), {
    canCancel: true,
  }),
  accept: createStatusView('notice', account => joinTexts(account, t('WEATHER发出请求'), ',', t('WEATHER在设备操作'))),
  chat: ChatView,
  reject: createStatusView(
    'accountRemove',
    account => joinTexts(t('WEATHER很遗憾'), account, t('WEATHER已拒绝您的互动申请')),
    { canCancel: true },
  ),
};

function InteractionView({ screen }: Props) {
  const StepView = stepViews[screen.state.step];
  return (
    <>
      <StepView screen={screen} />
      <BusyOverlayView busy={screen.busy} />
    </>
  );
}

export default createScreen(Interaction, InteractionView);

const styles = StyleSheet.create({ notice: { paddingHorizontal: 0, paddingVertical: 12 } });
