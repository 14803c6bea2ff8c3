/** The editor of a supply's ten data groups, in both generations. */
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
      getUnits: () => units.reported,
      formatQuery: group => `{"ground": ${group}}`,
      formatCommands: (group, record) => [`{"ground": ${group},"param":[${record.join(',')}]}`],
    });
  }
}
