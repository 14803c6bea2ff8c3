/** The list for selecting an alarm's days or its ringtone. */
import { createScreenVariants } from '../../../navigation/createScreen';
import { Card, Page, Row } from '../../../widgets/Page';
import { Touch } from '../../../widgets/Touch';
import { ClockIcons } from '../ClockIcons';
import { AlarmPicker, pickerKinds } from './AlarmPicker';

const AlarmPickerView = ({ screen }: { screen: AlarmPicker }) => (
  <Page>
    <Card>
      {screen.kind.getRowTexts().map((label, row, all) => {
        const isSelected = screen.kind.isSelected(screen.state.alarm, row);
        return (
          <Touch key={label} role={screen.kind.role} on={isSelected} onPress={() => screen.applyRowTap(row)}>
            <Row
              label={label}
              last={row === all.length - 1}
              value={isSelected ? <ClockIcons.CheckIcon size={24} /> : null}
            />
          </Touch>
        );
      })}
    </Card>
  </Page>
);

export default createScreenVariants(AlarmPicker, AlarmPickerView, pickerKinds);
