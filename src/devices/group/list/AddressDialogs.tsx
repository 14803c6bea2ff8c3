/** The dialog that adds a slave, and the one that changes or removes a slave. */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { type KeyboardTypeOptions, StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Badge } from '../../../widgets/indicators/Badge';
import { Field } from '../../../widgets/entry/Field';
import { DialogContent, DialogButtons, DialogFrame } from '../../../widgets/overlay/dialogs';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, radius, cardPadding, tones } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import type { AddDevicePanel, DeviceActionPanel } from './addressPanels';

export const AddDeviceDialog = observer(({ panel }: { panel: AddDevicePanel }) => {
  if (!panel.state.visible) return null;
  const close = () => panel.closePanel();
  const confirm = () => panel.confirm();
  return (
    <DialogBox title={t('添加从机')} onClose={close} buttons={{ confirm: t('确认'), onConfirm: confirm }}>
      <AddressField state={panel.state} onSubmit={confirm} />
    </DialogBox>
  );
});

export const DeviceActionDialog = observer(({ panel }: { panel: DeviceActionPanel }) => {
  const { mode } = panel.state;
  if (!mode) return null;
  const close = () => panel.closePanel();
  const back = () => panel.switchMode('select');
  // Each step has its own key, so that it counts as a new dialog. Otherwise the second tap of a double tap could hit a
  // button of the next step.
  if (mode === 'edit')
    return (
      <DialogBox
        key="edit"
        title={t('修改从机地址')}
        onClose={close}
        onBack={back}
        buttons={{ confirm: t('确认修改'), onConfirm: () => panel.onConfirmEdit() }}
      >
        <AddressField state={panel.state} keyboardType="number-pad" onSubmit={() => panel.onConfirmEdit()} />
      </DialogBox>
    );
  if (mode === 'delete_confirm')
    return (
      <DialogBox
        key="delete"
        title={t('删除从机')}
        onClose={close}
        onBack={back}
        buttons={{ confirm: t('确认删除'), danger: true, onConfirm: () => panel.onConfirmDelete() }}
      >
        <View style={styles.question}>
          <Badge tone="bad" icon="delete" size={52} />
          <Text style={styles.heading}>{t('确认删除')}</Text>
          <Text style={styles.centred}>{panel.deleteQuestion}</Text>
          <Text style={styles.warning}>{t('此操作不可撤销')}</Text>
        </View>
      </DialogBox>
    );
  const actions = [
    ['edit', 'accent', '修改从机', '修改从机地址参数', () => panel.switchMode('edit')],
    ['delete', 'bad', '删除从机', '从列表中移除此从机', () => panel.switchMode('delete_confirm')],
    ['home', 'cool', '首页设备', '将此设备作为首页数据展示', () => panel.onHomeData()],
  ] as const;
  return (
    <DialogBox key="actions" title={t('从机操作')} onClose={close}>
      <Text style={[styles.hint, styles.centred]}>{t('请选择要执行的操作')}</Text>
      {actions.map(([icon, tone, title, detail, onPress]) => (
        <Touch key={icon} label={t(title)} onPress={onPress} style={styles.action}>
          <Badge tone={tone} icon={icon} size={38} />
          <View style={styles.actionTexts}>
            <Text style={[styles.heading, { color: tones[tone].color }]}>{t(title)}</Text>
            <Text style={styles.hint}>{t(detail)}</Text>
          </View>
          <Icon name="forward" size={20} color={colors.faint} />
        </Touch>
      ))}
    </DialogBox>
  );
});

interface DialogBoxProps {
  title: string;
  onClose: () => void;
  /** Returns to the previous step. */
  onBack?: () => void;
  buttons?: { confirm: string; danger?: boolean; onConfirm: () => void };
  children: ReactNode;
}

const DialogBox = ({ title, onClose, onBack, buttons, children }: DialogBoxProps) => (
  <DialogFrame visible title={title} onClose={onClose} onBackKey={onBack ?? onClose}>
    <DialogContent style={styles.body}>{children}</DialogContent>
    {buttons ? <DialogButtons {...buttons} cancel={t('取消')} onCancel={onBack ?? onClose} /> : null}
    {onBack ? (
      <Touch label={t('返回')} onPress={onBack} style={styles.back}>
        <Icon name="back" size={22} color={colors.faint} />
      </Touch>
    ) : null}
  </DialogFrame>
);

interface AddressFieldProps {
  state: { address: string };
  keyboardType?: KeyboardTypeOptions;
  onSubmit: () => void;
}

const AddressField = observer(({ state, keyboardType, onSubmit }: AddressFieldProps) => (
  <Field
    autoFocus
    selectTextOnFocus
    label={t('从机地址1到247之间')}
    placeholder={t('请输入从机地址')}
    value={state.address}
    onChangeText={text => (state.address = text)}
    keyboardType={keyboardType}
    returnKeyType="done"
    onSubmitEditing={onSubmit}
  />
));

const styles = StyleSheet.create({
  body: {
    paddingHorizontal: cardPadding,
    paddingVertical: cardPadding,
    gap: 10,
    borderTopWidth: 1,
    borderColor: colors.line,
  },
  back: { position: 'absolute', width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  question: { alignItems: 'center', gap: 8 },
  heading: { fontSize: font.text, fontWeight: '600' },
  centred: { textAlign: 'center' },
  hint: { color: colors.quiet, fontSize: font.small },
  warning: { color: colors.bad, fontSize: font.small },
  action: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    padding: 12,
    borderRadius: radius.field,
    borderWidth: 1,
    borderColor: colors.border,
  },
  actionTexts: { flex: 1, gap: 2 },
});
