/** The editor of a supply's ten data groups, in both generations. */
import { type Place, Screen } from '../../../navigation/Screen';
import { DataGroupForm, type Generation } from '../../kit/dataGroups/DataGroupForm';
import { SupplyUnits } from '../../kit/readings/SupplyUnits';
import type { DataGroupParams } from '../params';

export class DataGroupEditor extends Screen<DataGroupParams> {
  readonly form: DataGroupForm;

  constructor(place: Place<DataGroupParams>, generation: Generation) {
    super(place);
    const units = new SupplyUnits(this);
    this.form = new DataGroupForm(this, {
      ...generation,
      units: () => units.known,
      read: group => `{"ground": ${group}}`,
      write: (group, record) => [`{"ground": ${group},"param":[${record.join(',')}]}`],
    });
  }
}
