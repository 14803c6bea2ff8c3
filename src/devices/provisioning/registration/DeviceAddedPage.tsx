/** Says that the device was added. The user can add another one or return to the device list. */
import { StyleSheet, View } from 'react-native';

import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Card, Page } from '../../../widgets/Page';
import { Icon } from '../../../widgets/Icon';
import { AnnouncedText } from '../../../widgets/AnnouncedText';
import { colors, font } from '../../../widgets/theme';

export const DeviceAddedPage = ({
  text,
  onAddAnother,
  onHome,
}: {
  text: string;
  onAddAnother: () => void;
  onHome: () => void;
}) => (
  <Page
    testID="added"
    footer={
      <View style={styles.buttons}>
        <Button tone="quiet" text={t('SHEBEILIANJIEDIERBU继续添加')} onPress={onAddAnother} style={styles.button} />
        <Button text={t('SHEBEILIANJIEDIERBU返回首页')} onPress={onHome} style={styles.button} />
      </View>
    }
  >
    <Card style={styles.card}>
      <Icon name="checked" size={80} color={colors.good} />
      <AnnouncedText style={styles.text}>{text}</AnnouncedText>
    </Card>
  </Page>
);

const styles = StyleSheet.create({
  card: { alignItems: 'center', gap: 16, paddingVertical: 48 },
  text: { fontSize: font.title, lineHeight: 25, fontWeight: '600', textAlign: 'center' },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 12 },
  button: { flexGrow: 1, paddingHorizontal: 14 },
});
