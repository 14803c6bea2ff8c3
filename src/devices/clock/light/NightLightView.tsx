/** The night light's page. It doesn't scroll: a finger on the wheel must stay there. */
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { asScreen } from '../../../navigation/asScreen';
import { t, type TextKey } from '../../../shell/i18n';
import { ColorPicker } from '../../../widgets/color/ColorPicker';
import { Card } from '../../../widgets/Page';
import { Picture, type PictureName } from '../../../widgets/Picture';
import { Text } from '../../../widgets/Text';
import { colors, font, gutter, radius } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { BusyCover } from '../../kit/line/BusyCover';
import { NightLight } from './NightLight';

/** The clock knows each by its place. */
const modes: [TextKey, PictureName][] = [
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
      <Card style={styles.modes}>
        {modes.map(([label, picture], mode) => {
          const on = mode === state.mode;
          return (
            <Touch
              key={label}
              role="radio"
              on={on}
              onPress={() => screen.chooseMode(mode)}
              style={[styles.mode, on && styles.modeOn]}
            >
              <Picture name={picture} size={30} color={on ? colors.accent : colors.faint} />
              <Text style={[styles.label, on && styles.labelOn]}>{t(label)}</Text>
            </Touch>
          );
        })}
      </Card>
      <ColorPicker
        color={state.color}
        lightOpen={state.lightOpen ?? null}
        noSnap
        onColorChange={color => (state.color = color)}
        onColorChangeComplete={color => screen.completeColor(color)}
        onKaiguanPress={() => screen.onKaiguanPress()}
      />
      <BusyCover busy={screen.line.busy} />
    </View>
  );
}

export default asScreen(NightLight, NightLightView);

const styles = StyleSheet.create({
  page: { flex: 1, padding: gutter, gap: gutter, backgroundColor: colors.page },
  modes: { flexDirection: 'row', paddingHorizontal: 6, paddingVertical: 6 },
  mode: { flex: 1, alignItems: 'center', gap: 4, paddingVertical: 8, borderRadius: radius.field },
  modeOn: { backgroundColor: colors.accentSoft },
  label: { fontSize: font.small, color: colors.quiet },
  labelOn: { color: colors.accentDeep },
});
