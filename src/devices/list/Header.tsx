/** The band above the tiles: search, the strip of categories, and the buttons for the panel and the menu. */
import { observer } from 'mobx-react-lite';
import { useEffect, useRef } from 'react';
import { ScrollView, type ScrollViewInstance, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { categoryName } from '../../accounts/categories';
import { t } from '../../shell/i18n';
import { useColumn } from '../../widgets/column';
import { Picture } from '../../widgets/Picture';
import { Text, TextInput } from '../../widgets/Text';
import { bandFade, bandFadeLeft, bandGround, bandShade, colors, font, gutter } from '../../widgets/theme';
import { Touch } from '../../widgets/Touch';
import type { DeviceList } from './DeviceList';

interface Props {
  screen: DeviceList;
}

const searchHeight = 40;
const belowSearch = 8;
const stripHeight = 44;
const fadeWidth = 36;
const buttonWidth = 44;

/** It reaches below the phone's own status bar. */
export const useHeaderHeight = (): number =>
  Math.max(useSafeAreaInsets().top, 12) + 4 + searchHeight + belowSearch + stripHeight;

export const Header = ({ screen }: Props) => {
  const height = useHeaderHeight();
  return (
    <View style={[bandGround, styles.header, { height }]}>
      <Search screen={screen} />
      <View style={styles.categories}>
        <View style={styles.strip}>
          <Strip screen={screen} />
          <View style={[styles.fade, styles.fadeLeft]} />
          <View style={[styles.fade, styles.fadeRight]} />
        </View>
        <PanelButton screen={screen} />
        <Touch label={t('WEATHER菜单')} onPress={() => screen.openMenu()} style={styles.button} testID="menu">
          <Picture name="dots" size={24} color={colors.card} />
        </Touch>
      </View>
    </View>
  );
};

/** Opens the panel, and closes it again. */
const PanelButton = observer(({ screen }: Props) => {
  const open = screen.categories.state.isFenLeiXuanZeShow;
  return (
    <Touch
      label={t('更多')}
      open={open}
      onPress={() => screen.openPanel()}
      style={styles.button}
      testID="category-panel"
    >
      <Picture name={open ? 'up' : 'down'} size={26} color={colors.card} />
    </Touch>
  );
});

const Search = observer(({ screen }: Props) => {
  const { search } = screen.devices;
  const hint = t('WODESHEBEIINDEX请输入设备名称');
  return (
    <View style={styles.search}>
      <Picture name="search" size={20} color={colors.quiet} />
      <TextInput
        role="searchbox"
        aria-label={hint}
        placeholder={hint}
        returnKeyType="done"
        autoCapitalize="none"
        autoCorrect={false}
        value={search.state.dangQianSouSuoTiaoJian}
        onChangeText={text => search.type(text)}
        style={styles.field}
        testID="search"
      />
      {search.state.dangQianSouSuoTiaoJian ? (
        <Touch
          label={t('清空')}
          onPress={() => search.clear()}
          keepsKeyboard
          reach={8}
          style={styles.clear}
          testID="clear-search"
        >
          <Picture name="close" size={18} color={colors.quiet} />
        </Touch>
      ) : null}
    </View>
  );
});

/** The selected category stands near the left end, whoever has selected it. */
const Strip = observer(({ screen }: Props) => {
  const { sheBeiFenLeiData, dangQianFenLeiId } = screen.categories.state;
  const strip = useRef<ScrollViewInstance>(null);
  // A name is cut only where the whole strip has no room for it.
  const maxWidth = useColumn().width - 2 * buttonWidth - fadeWidth;
  const places = useRef(new Map<string, number>());
  const width = useRef(0);
  const show = (id: string) => {
    const x = places.current.get(id);
    if (x !== undefined) strip.current?.scrollTo({ x: Math.max(0, x - width.current * 0.07), animated: true });
  };
  useEffect(() => show(dangQianFenLeiId), [dangQianFenLeiId]);
  return (
    <ScrollView
      ref={strip}
      horizontal
      role="tablist"
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      onLayout={event => (width.current = event.nativeEvent.layout.width)}
      contentContainerStyle={styles.stripContent}
    >
      {sheBeiFenLeiData.map(category => {
        const { businessId } = category;
        const on = businessId === dangQianFenLeiId;
        return (
          <View
            key={businessId}
            onLayout={event => {
              places.current.set(businessId, event.nativeEvent.layout.x);
              if (on) show(businessId);
            }}
          >
            <Touch
              role="tab"
              on={on}
              onPress={() => screen.categories.tap(category)}
              style={[styles.category, { maxWidth }]}
            >
              <Text numberOfLines={1} style={[styles.categoryText, on && styles.categoryOn]}>
                {categoryName(category)}
              </Text>
              <View style={[styles.underline, on && styles.underlineOn]} />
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
    marginBottom: belowSearch,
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
    backgroundColor: bandShade,
  },
  strip: { flex: 1 },
  stripContent: { paddingLeft: 8, paddingRight: fadeWidth - 10 },
  fade: { position: 'absolute', top: 0, bottom: 0, pointerEvents: 'none' },
  // It ends where the first name begins.
  fadeLeft: { ...bandFadeLeft, left: 0, width: 18 },
  fadeRight: { ...bandFade, right: 0, width: fadeWidth },
  category: { height: stripHeight, paddingHorizontal: 10, ...center },
  categoryText: { fontSize: font.text, lineHeight: 21, color: colors.card },
  categoryOn: { fontWeight: '700' },
  underline: { width: 22, height: 3, borderRadius: 2, marginTop: 4 },
  underlineOn: { backgroundColor: colors.card },
  button: { width: buttonWidth, height: stripHeight, ...center },
});
