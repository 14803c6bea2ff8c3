/** Shows the categories. In sort mode, each has a handle at its right edge to drag it. */
import { observer } from 'mobx-react-lite';
import { useCallback } from 'react';
import { StyleSheet, View } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';
import Animated, { useAnimatedRef, useAnimatedStyle } from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import Sortable, { useItemContext } from 'react-native-sortables';

import { categoryName, isSharedWithMeCategory, type UserDeviceClassify } from '../../../accounts/categories';
import { createScreen } from '../../../navigation/createScreen';
import { dragHandling } from '../../../platform/input/dragHandling';
import { stepProps } from '../../../platform/input/stepProps';
import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Icon } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, radius, cardPadding } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { ListPlaceholder } from '../../kit/lists/ListPlaceholder';
import { CategoryList } from './CategoryList';

const CategoryListView = ({ screen }: { screen: CategoryList }) => {
  const scroll = useAnimatedRef<Animated.ScrollView>();
  const renderRow = useCallback(
    ({ item }: { item: UserDeviceClassify }) => <CategoryRow category={item} screen={screen} />,
    [screen],
  );
  return (
    <GestureHandlerRootView style={styles.page}>
      <Animated.ScrollView ref={scroll} style={styles.page} contentContainerStyle={styles.content}>
        <ListPlaceholder
          list={screen.state.isLoaded ? screen.state.sheBeiFenLeiData : undefined}
          hasLoadingFailed={screen.state.hasLoadingFailed}
          onRetry={() => void screen.getSheBeiFenLei()}
        />
        <Sortable.Grid
          data={screen.state.sheBeiFenLeiData}
          keyExtractor={extractKey}
          renderItem={renderRow}
          rowGap={10}
          customHandle
          scrollableRef={scroll}
          overDrag="vertical"
          enableActiveItemSnap={false}
          // Start dragging immediately, without a long press, because the handle has no other function.
          dragActivationDelay={0}
          dragActivationFailOffset={1000}
          activeItemScale={1.02}
          inactiveItemOpacity={1}
          onDragEnd={({ data }) => screen.applyOrder(data)}
        />
      </Animated.ScrollView>
      <ButtonBar screen={screen} />
    </GestureHandlerRootView>
  );
};

export default createScreen(CategoryList, CategoryListView);

const extractKey = ({ businessId }: UserDeviceClassify) => businessId;

const CategoryRow = observer(({ category, screen }: { category: UserDeviceClassify; screen: CategoryList }) => {
  const { activationAnimationProgress } = useItemContext();
  const frameStyle = useAnimatedStyle(() => ({
    borderColor: activationAnimationProgress.value ? colors.accent : colors.card,
  }));
  const isMovable = screen.state.isCaoZuo && !isSharedWithMeCategory(category);
  return (
    <Animated.View style={[styles.row, frameStyle]}>
      <Touch
        disabled={isSharedWithMeCategory(category)}
        onPress={() => screen.openEditScreen(category)}
        style={styles.name}
      >
        <View style={styles.dot} />
        <Text numberOfLines={2} style={styles.text}>
          {categoryName(category)}
        </Text>
        {screen.state.isCaoZuo || isSharedWithMeCategory(category) ? null : (
          <Icon name="forward" size={20} color={colors.faint} />
        )}
      </Touch>
      {isMovable ? <DragHandle category={category} screen={screen} /> : null}
    </Animated.View>
  );
});

/** Dragging the handle moves the row. Arrow keys and screen readers move the row by one position. */
const DragHandle = observer(({ category, screen }: { category: UserDeviceClassify; screen: CategoryList }) => {
  const rows = screen.state.sheBeiFenLeiData;
  const position = rows.findIndex(({ businessId }) => businessId === category.businessId) + 1;
  return (
    <Sortable.Handle>
      <View
        aria-label={category.name}
        aria-valuemin={1}
        aria-valuemax={rows.length}
        aria-valuenow={position}
        // Without a text, iPhones would announce a percentage.
        aria-valuetext={`${position} / ${rows.length}`}
        {...stepProps(direction => screen.moveRow(category.businessId, direction === 1 ? -1 : 1))}
        style={[styles.handle, dragHandling.style(true)]}
      >
        <Icon name="drag" size={24} color={colors.quiet} />
      </View>
    </Sortable.Handle>
  );
});

const ButtonBar = observer(({ screen }: { screen: CategoryList }) => (
  <View style={[styles.bar, { paddingBottom: gutter + useSafeAreaInsets().bottom }]}>
    {screen.state.isCaoZuo ? (
      <>
        <Button text={t('取消')} tone="quiet" onPress={() => screen.cancelReordering()} style={styles.button} />
        <Button text={t('保存')} onPress={() => screen.saveOrder()} style={styles.button} />
      </>
    ) : (
      <Button text={t('添加新分类')} onPress={() => screen.openAddScreen()} style={styles.button} />
    )}
  </View>
));

const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.page },
  content: { padding: gutter },
  row: {
    minHeight: 56,
    flexDirection: 'row',
    backgroundColor: colors.card,
    borderRadius: radius.card,
    borderWidth: 1,
  },
  name: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: cardPadding },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.accent },
  text: { flex: 1, fontSize: font.text },
  handle: {
    width: 56,
    height: 54,
    alignItems: 'center',
    justifyContent: 'center',
    cursor: 'grab',
  } as object,
  bar: { flexDirection: 'row', gap: gutter, paddingHorizontal: gutter, paddingTop: gutter },
  button: { flex: 1 },
});
