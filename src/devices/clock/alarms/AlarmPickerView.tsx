/** The list of an alarm's days, or of its bells. */
import { asScreens } from '../../../navigation/asScreen';
import { Card, Page, Row } from '../../../widgets/Page';
import { Touch } from '../../../widgets/Touch';
import { ClockIcons } from '../ClockIcons';
import { AlarmPicker, kinds } from './AlarmPicker';

const AlarmPickerView = ({ screen }: { screen: AlarmPicker }) => (
  <Page>
    <Card>
      {screen.kind.rows().map((label, row, all) => {
        const on = screen.kind.isTicked(screen.state.alarm, row);
        return (
          <Touch key={label} role={screen.kind.role} on={on} onPress={() => screen.tap(row)}>
            <Row label={label} last={row === all.length - 1} value={on ? <ClockIcons.CheckIcon size={24} /> : null} />
          </Touch>
        );
      })}
    </Card>
  </Page>
);

export default asScreens(AlarmPicker, AlarmPickerView, kinds);
