/** The pairing's page: the application, the wait for an answer, or the chat. */
import { observer } from 'mobx-react-lite';
import type { ComponentType } from 'react';
import { StyleSheet } from 'react-native';

import { CountryRow } from '../../../accounts/forms/CountryRow';
import { asScreen } from '../../../navigation/asScreen';
import { joined, t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Empty } from '../../../widgets/Empty';
import { Instruction } from '../../../widgets/Instruction';
import { Field } from '../../../widgets/entry/Field';
import { Card, Page } from '../../../widgets/Page';
import type { PictureName } from '../../../widgets/Picture';
import { useOnce } from '../../../widgets/useOnce';
import { BusyCover } from '../../kit/line/BusyCover';
import { ListState } from '../../kit/lists/ListState';
import { ChatView } from './ChatView';
import { Interaction, type Step } from './Interaction';

interface Props {
  screen: Interaction;
}

const Apply = observer(({ screen }: Props) => {
  const { state } = screen;
  const byNumber = state.textQuHaoInputValue === '+86';
  const apply = useOnce(() => screen.apply()).press;
  return (
    <Page fixed={<Button text={t('SW100020')} onPress={apply} />}>
      <Instruction picture="users" text={t('WEATHER未匹配提示')} />
      <Card>
        <CountryRow state={state} />
        <Field
          inCard
          last
          picture="phone"
          label={t(byNumber ? 'S0000026' : 'SC1000204')}
          keyboardType={byNumber ? 'phone-pad' : 'email-address'}
          value={state.phonePad}
          onChangeText={typed => (state.phonePad = typed)}
          onSubmitEditing={apply}
        />
      </Card>
    </Page>
  );
});

/** A view that only says how things stand with the other account. */
const notice = (picture: PictureName, words: (account: string) => string, withdrawn: boolean) =>
  observer(({ screen }: Props) => (
    <Page fixed={withdrawn ? <Button text={t('SC10009')} tone="quiet" onPress={() => screen.cancel()} /> : null}>
      <Card style={styles.notice}>
        <Empty picture={picture} lines={[words(screen.state.linkData.userPhone ?? '')]} />
      </Card>
    </Page>
  ));

const views: Record<Step, ComponentType<Props>> = {
  unknown: observer(({ screen }: Props) => (
    <Page>
      <ListState list={undefined} isLost={screen.state.isLost} onRetry={() => void screen.queryDevice()} />
    </Page>
  )),
  apply: Apply,
  wait: notice('clock', account => joined(t('WEATHER已向账号'), account, t('WEATHER等待对方同意')), true),
  accept: notice('notice', account => joined(account, t('WEATHER发出请求'), ',', t('WEATHER在设备操作')), false),
  chat: ChatView,
  reject: notice('accountRemove', account => joined(t('WEATHER很遗憾'), account, t('WEATHER已拒绝您的互动申请')), true),
};

function InteractionView({ screen }: Props) {
  const Shown = views[screen.state.step];
  return (
    <>
      <Shown screen={screen} />
      <BusyCover busy={screen.busy} />
    </>
  );
}

export default asScreen(Interaction, InteractionView);

const styles = StyleSheet.create({ notice: { paddingHorizontal: 0, paddingVertical: 12 } });
