/** The controls of the night light. The page doesn't scroll, because the user drags on the color wheel. */
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { createScreen } from '../../../navigation/createScreen';
import { t, type TextKey } from '../../../shell/i18n';
import { ColorPicker } from '../../../widgets/color/ColorPicker';
import { Card } from '../../../widgets/Page';
import { Icon, type IconName } from '../../../widgets/Icon';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { BusyOverlayView } from '../../kit/link/BusyOverlayView';
import { WhileOnline } from '../../kit/page/OfflineView';
import { NightLight } from './NightLight';

/** The position of an effect is the code that the clock uses. */
const modes: [TextKey, IconName][] = [
  ['WEATHER无灯效', 'skySun'],
  ['WEATHER呼吸', 'breath'],
  ['WEATHER彩虹', 'rainbow'],
  ['WEATHER律动', 'music'],
  ['WEATHER频闪', 'strobe'],
];

function NightLightView({ screen }: { screen: NightLight }) {
  const { state } = screen;
  const { bottom } = useSafeAreaInsets();
  return (
    <View style={[styles.page, { paddingBottom: gutter + bottom }]}>
      <WhileOnline isOnline={screen.link.state.zaiXian}>
        <Card style={styles.modes}>
          {modes.map(([label, icon], mode) => {
            const isSelected = mode === state.mode;
            return (
              <Touch
                key={label}
                role="radio"
                on={isSelected}
                onPress={() => screen.setMode(mode)}
                style={[styles.mode, isSelected && styles.modeOn]}
              >
                <Icon name={icon} size={30} color={isSelected ? colors.accent : colors.faint} />
                <Text style={[styles.label, isSelected && styles.labelOn]}>{t(label)}</Text>
              </Touch>
            );
          })}
        </Card>
        <ColorPicker
          color={state.color}
          lightOpen={state.lightOpen ?? null}
          noSnap
          onColorChange={color => (state.color = color)}
          onColorChangeComplete={color => screen.setColor(color)}
          onKaiguanPress={() => screen.onKaiguanPress()}
        />
      </WhileOnline>
      <BusyOverlayView busy={screen.link.busy} />
    </View>
  );
}

export default createScreen(NightLight, NightLightView);

const styles = StyleSheet.create({
  page: { flex: 1, padding: gutter, gap: gutter, backgroundColor: colors.page },
  modes: { flexDirection: 'row', paddingHorizontal: 6, paddingVertical: 6 },
  mode: { flex: 1, alignItems: 'center', gap: 4, paddingVertical: 8, borderRadius: radius.field },
  modeOn: { backgroundColor: colors.accentSoft },
  label: { fontSize: font.small, color: colors.quiet },
  labelOn: { color: colors.accentDeep },
});
