/** Asks for the category that devices are to move to. */
import type { ReactNode } from 'react';
import { Pressable, ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';

import { takesDevices, type UserDeviceClassify } from '../../../accounts/categories';
import { t } from '../../../shell/i18n';
import { Overlay } from '../../../widgets/overlay/Overlay';
import { Text } from '../../../widgets/Text';
import { colors, radius, shadeGround, space } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';

interface CategoryDialogProps {
  visible: boolean;
  /** All of the account's; those that take no devices are left out. */
  categories: readonly UserDeviceClassify[];
  onChoice: (category: UserDeviceClassify) => void;
  /** A tap beside the card. */
  onClose: () => void;
  /** Below the categories. */
  children?: ReactNode;
}

export function CategoryDialog({ visible, categories, onChoice, onClose, children }: CategoryDialogProps) {
  const { height } = useWindowDimensions();
  return (
    <Overlay visible={visible}>
      <View style={shadeGround}>
        <Pressable
          role="button"
          aria-label={t('取消')}
          onPress={onClose}
          style={StyleSheet.absoluteFill}
          testID="outside"
        />
        <View role="dialog" aria-label={t('SC1000145')} style={styles.card}>
          <Text role="heading" style={styles.title}>
            {t('SC1000145')}
          </Text>
          <ScrollView style={{ maxHeight: height / 2 }}>
            {categories.filter(takesDevices).map(category => (
              <Touch key={category.businessId} onPress={() => onChoice(category)} style={styles.row}>
                <Text numberOfLines={1} style={styles.name}>
                  {category.name}
                </Text>
              </Touch>
            ))}
          </ScrollView>
          {children}
        </View>
      </View>
    </Overlay>
  );
}

const styles = StyleSheet.create({
  card: {
    width: '100%',
    maxWidth: 440,
    paddingBottom: 8,
    backgroundColor: colors.card,
    borderRadius: radius.card,
    overflow: 'hidden',
  },
  title: { fontSize: 18, fontWeight: '600', textAlign: 'center', paddingHorizontal: space, paddingVertical: 18 },
  row: {
    minHeight: 52,
    marginHorizontal: space,
    justifyContent: 'center',
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.line,
  },
  name: { fontSize: 16 },
});
