/** The list of an alarm's days, or of its bells. */
import { asScreen } from '../../../navigation/asScreen';
import { Card, Page, Row } from '../../../widgets/Page';
import { Picture } from '../../../widgets/Picture';
import { colors } from '../../../widgets/theme';
import { Touch } from '../../../widgets/Touch';
import { AlarmPicker, kinds } from './AlarmPicker';

const AlarmPickerView = ({ screen }: { screen: AlarmPicker }) => (
  <Page>
    <Card>
      {screen.kind.rows().map((label, row, all) => {
        const on = screen.kind.isTicked(screen.state.alarm, row);
        return (
          <Touch key={label} role={screen.kind.role} on={on} onPress={() => screen.tap(row)}>
            <Row
              label={label}
              last={row === all.length - 1}
              value={on ? <Picture name="check" color={colors.accent} /> : null}
            />
          </Touch>
        );
      })}
    </Card>
  </Page>
);

export const AlarmChongFuXuanZe = asScreen(AlarmPicker, AlarmPickerView, kinds.days);
export const AlarmLingShengXuanZe = asScreen(AlarmPicker, AlarmPickerView, kinds.bell);
