/** Edits the ten data groups of a power supply, for both generations. */
import { reaction } from 'mobx';

import { type ScreenNavigation, Screen } from '../../../navigation/Screen';
import { DataGroupForm, type SupplyGeneration } from '../../kit/dataGroups/DataGroupForm';
import { SupplyUnits } from '../../kit/readings/SupplyUnits';
import type { DataGroupParams } from '../params';

export class DataGroupEditor extends Screen<DataGroupParams> {
  readonly form: DataGroupForm;

  constructor(navigation: ScreenNavigation<DataGroupParams>, generation: SupplyGeneration) {
    super(navigation);
    const units = new SupplyUnits(this);
    const getTemperatureUnit = () => units.reportedUnits?.['F-C'];
    this.form = new DataGroupForm(this, {
      ...generation,
      getUnits: () => units.reportedUnits,
      formatQuery: group => `{"ground": ${group}}`,
      formatCommands: (group, record) => [`{"ground": ${group},"param":[${record.join(',')}]}`],
    });
    this.onFirstShown(() => {
      const stop = reaction(getTemperatureUnit, (unit, previousUnit) => {
        // The first reported unit isn't a change.
        if (unit !== undefined && previousUnit !== undefined) this.form.handleUnitChange();
      });
      this.addCleanup(stop);
    });
  }
}
