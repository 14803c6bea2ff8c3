/**
 * The header of the device list: the search field, the category tabs, and the buttons for the category panel and the
 * menu.
 */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { ScrollView, type ScrollViewInstance, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { categoryName } from '../../accounts/categories';
import { t } from '../../shell/i18n';
import { usePageSize } from '../../widgets/usePageSize';
import { Icon } from '../../widgets/Icon';
import { Text, TextInput } from '../../widgets/Text';
import {
  headerFadeRight,
  headerFadeLeft,
  headerBackground,
  headerShade,
  colors,
  font,
  gutter,
} from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import type { DeviceList } from './DeviceList';

interface Props {
  screen: DeviceList;
}

const searchHeight = 40;
const gapBelowSearch = 8;
const stripHeight = 44;
const fadeWidth = 36;
const buttonWidth = 44;

/** Returns the height of the header, including the area behind the phone's status bar, in points. */
export const useHeaderHeight = (): number =>
  Math.max(useSafeAreaInsets().top, 12) + 4 + searchHeight + gapBelowSearch + stripHeight;

export const Header = ({ screen }: Props) => {
  const height = useHeaderHeight();
  return (
    <View style={[headerBackground, styles.header, { height }]}>
      <SearchField screen={screen} />
      <View style={styles.categories}>
        <View style={styles.strip}>
          <CategoryTabs screen={screen} />
          <View style={[styles.fade, styles.fadeLeft]} />
          <View style={[styles.fade, styles.fadeRight]} />
        </View>
        <CategoryPanelButton screen={screen} />
        <Touch label={t('WEATHER菜单')} onPress={() => screen.openMenu()} style={styles.button} testID="menu">
          <Icon name="dots" size={24} color={colors.card} />
        </Touch>
      </View>
    </View>
  );
};

/** Opens and closes the panel with all categories. */
const CategoryPanelButton = observer(({ screen }: Props) => {
  const isOpen = screen.categories.state.isFenLeiXuanZeShow;
  return (
    <Touch
      label={t('更多')}
      expanded={isOpen}
      onPress={() => screen.toggleCategoryPanel()}
      style={styles.button}
      testID="category-panel"
    >
      <Icon name={isOpen ? 'up' : 'down'} size={26} color={colors.card} />
    </Touch>
  );
});

const SearchField = observer(({ screen }: Props) => {
  const { search } = screen.devices;
  const hint = t('WODESHEBEIINDEX请输入设备名称');
  return (
    <View style={styles.search}>
      <Icon name="search" size={20} color={colors.quiet} />
      <TextInput
        role="searchbox"
        aria-label={hint}
        placeholder={hint}
        returnKeyType="done"
        autoCapitalize="none"
        autoCorrect={false}
        value={search.state.dangQianSouSuoTiaoJian}
        onChangeText={text => search.setText(text)}
        style={styles.field}
        testID="search"
      />
      {search.state.dangQianSouSuoTiaoJian ? (
        <Touch
          label={t('清空')}
          onPress={() => search.clear()}
          keepsKeyboard
          hitSlop={8}
          style={styles.clear}
          testID="clear-search"
        >
          <Icon name="close" size={18} color={colors.quiet} />
        </Touch>
      ) : null}
    </View>
  );
});

/** One tab per category. When another category is selected, here or elsewhere, its tab scrolls to the left end. */
const CategoryTabs = observer(({ screen }: Props) => {
  const { sheBeiFenLeiData, dangQianFenLeiId } = screen.categories.state;
  const strip = useRef<ScrollViewInstance>(null);
  // Only shorten names that are wider than the visible part of the tabs.
  const maxWidth = usePageSize().width - 2 * buttonWidth - fadeWidth;
  const positions = useRef(new Map<string, number>());
  const stripWidth = useRef(0);
  const scrollToCategory = (id: string) => {
    const x = positions.current.get(id);
    if (x !== undefined) strip.current?.scrollTo({ x: Math.max(0, x - stripWidth.current * 0.07), animated: true });
  };
  useEffect(() => scrollToCategory(dangQianFenLeiId), [dangQianFenLeiId]);
  return (
    <ScrollView
      ref={strip}
      horizontal
      role="tablist"
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      onLayout={event => (stripWidth.current = event.nativeEvent.layout.width)}
      contentContainerStyle={styles.stripContent}
    >
      {sheBeiFenLeiData.map(category => {
        const { businessId } = category;
        const isSelected = businessId === dangQianFenLeiId;
        return (
          <View
            key={businessId}
            onLayout={event => {
              positions.current.set(businessId, event.nativeEvent.layout.x);
              if (isSelected) scrollToCategory(businessId);
            }}
          >
            <Touch
              role="tab"
              on={isSelected}
              onPress={() => screen.categories.handleTabPress(category)}
              style={[styles.category, { maxWidth }]}
            >
              <Text numberOfLines={1} style={[styles.categoryText, isSelected && styles.categoryOn]}>
                {categoryName(category)}
              </Text>
              <View style={[styles.underline, isSelected && styles.underlineOn]} />
            </Touch>
          </View>
        );
      })}
    </ScrollView>
  );
});

const center = { alignItems: 'center', justifyContent: 'center' } as const;
const styles = StyleSheet.create({
  header: { justifyContent: 'flex-end' },
  search: {
    height: searchHeight,
    marginHorizontal: gutter,
    marginBottom: gapBelowSearch,
    paddingLeft: 14,
    borderRadius: 20,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    backgroundColor: colors.card,
  },
  field: { flex: 1, height: '100%', fontSize: font.text },
  clear: { width: 40, height: 40, ...center },
  categories: {
    flexDirection: 'row',
    alignItems: 'center',
    height: stripHeight,
    paddingRight: 4,
    backgroundColor: headerShade,
  },
  strip: { flex: 1 },
  stripContent: { paddingLeft: 8, paddingRight: fadeWidth - 10 },
  fade: { position: 'absolute', top: 0, bottom: 0, pointerEvents: 'none' },
  // Ends where the name on the first tab begins.
  fadeLeft: { ...headerFadeLeft, left: 0, width: 18 },
  fadeRight: { ...headerFadeRight, right: 0, width: fadeWidth },
  category: { height: stripHeight, paddingHorizontal: 10, ...center },
  categoryText: { fontSize: font.text, lineHeight: 21, color: colors.card },
  categoryOn: { fontWeight: '700' },
  underline: { width: 22, height: 3, borderRadius: 2, marginTop: 4 },
  underlineOn: { backgroundColor: colors.card },
  button: { width: buttonWidth, height: stripHeight, ...center },
});
