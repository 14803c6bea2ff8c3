/** Edits the ten data groups of a power supply, for both generations. */
import { type ScreenNavigation, Screen } from '../../../navigation/Screen';
import { DataGroupForm, type SupplyGeneration } from '../../kit/dataGroups/DataGroupForm';
import { SupplyUnits } from '../../kit/readings/SupplyUnits';
import type { DataGroupParams } from '../params';

export class DataGroupEditor extends Screen<DataGroupParams> {
  readonly form: DataGroupForm;

  constructor(navigation: ScreenNavigation<DataGroupParams>, generation: SupplyGeneration) {
    super(navigation);
    const units = new SupplyUnits(this);
    this.form = new DataGroupForm(this, {
      ...generation,
      getUnits: () => units.reportedUnits,
      formatQuery: group => `{"ground": ${group}}`,
      formatCommands: (group, record) => [`{"ground": ${group},"param":[${record.join(',')}]}`],
    });
  }
}
