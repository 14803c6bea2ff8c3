/** The card around the controls of a color picker. Below them, it shows the light's power button and color swatches. */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';

import { t, type TextKey } from '../../shell/i18n';
import { Icon } from '../Icon';
import { colors, radius, cardPadding } from '../theme';
import { Touch } from '../Touch';
import { hex2Hsv } from './colors';
import type { PickedColor } from './usePickedColor';

/** The props that all color pickers share. */
export interface PickerStyleProps {
  /** Whether the light is on. `null` while that is unknown: the power button is then disabled. */
  lightOpen?: boolean | null;
  /** Runs on a tap on the power button ("kaiguan" is a switch). The button changes only with `lightOpen`. */
  onKaiguanPress?: () => void;
  /** Runs when the user begins to drag on the wheel or a slider. */
  onInteractionStart?: () => void;
  /** The colors of the swatches. */
  palette?: readonly string[];
  swatches?: boolean;
  /** Whether nothing follows below the swatches. If this is false, they have a margin at the bottom. */
  swatchesLast?: boolean;
  /** How far outside a swatch or disc a tap still counts, in points. */
  swatchesHitSlop?: number;
  /** The thickness of the sliders' tracks, in points. */
  sliderSize?: number;
  gapSize?: number;
  /** Arranges the parts side by side, with vertical sliders. */
  row?: boolean;
  style?: StyleProp<ViewStyle>;
}

export const basicColors = ['#ff0000', '#00ff00', '#0000ff', '#ffff00', '#ff00ff'];

/** The names of colors for screen readers. Other colors are read as their hex code. */
const colorNameKeys: Record<string, TextKey> = {
  '#ff0000': 'WEATHER红色',
  '#00ff00': 'WEATHER绿色',
  '#0000ff': 'WEATHER蓝色',
  '#ffff00': 'WEATHER黄色',
  '#ff00ff': 'WEATHER紫色',
  '#ffffff': 'WEATHER白色',
};

interface PickerCardProps extends PickerStyleProps {
  pickedColor: PickedColor;
  children: ReactNode;
}

export const PickerCard = ({
  lightOpen = true,
  onKaiguanPress,
  palette = basicColors,
  swatches = true,
  swatchesLast = true,
  swatchesHitSlop,
  gapSize = 12,
  row,
  style,
  pickedColor,
  children,
}: PickerCardProps) => (
  <View style={[styles.card, { gap: gapSize }, row && styles.row, style]}>
    {children}
    <View style={styles.bottom}>
      <Touch
        role="switch"
        label={t('SHOUSHI开关')}
        on={lightOpen ?? undefined}
        disabled={lightOpen === null}
        onPress={onKaiguanPress}
        style={[styles.power, lightOpen && styles.powerOn]}
      >
        <Icon name="power" size={30} color={colors.card} />
      </Touch>
      {swatches ? (
        <View style={[styles.swatches, row && styles.column, !swatchesLast && { marginBottom: gapSize }]}>
          {palette.map(text => {
            const color = hex2Hsv(text);
            const name = colorNameKeys[text.toLowerCase()];
            return color ? (
              <Touch
                key={text}
                label={name ? t(name) : text}
                onPress={() => pickedColor.completeColorChange({ ...color, v: pickedColor.color.v })}
                hitSlop={swatchesHitSlop}
                style={[styles.swatch, { backgroundColor: text }]}
              />
            ) : null;
          })}
        </View>
      ) : null}
    </View>
  </View>
);

const styles = StyleSheet.create({
  card: { flex: 1, maxHeight: 600, padding: cardPadding, borderRadius: radius.card, backgroundColor: colors.card },
  row: { flexDirection: 'row' },
  bottom: { gap: 12 },
  power: {
    width: 52,
    height: 52,
    borderRadius: 26,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.faint,
  },
  powerOn: { backgroundColor: colors.accent },
  swatches: { flexDirection: 'row', justifyContent: 'space-around' },
  column: { flex: 1, flexDirection: 'column', alignItems: 'center' },
  swatch: { width: 44, height: 44, borderRadius: 22, borderWidth: 3, borderColor: colors.page },
});
