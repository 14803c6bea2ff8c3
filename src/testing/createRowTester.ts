/** Reads and taps the rows of a settings page without rendering them. */
import type { SettingsRows, SettingsRow } from '../devices/kit/settings/rows';

/** The parts of a row that can be tapped: "*" for an icon, ">" for the row itself. */
const describeButtons = (row: { iconButton?: unknown; onPress?: unknown }) =>
  (row.iconButton ? '*' : '') + (row.onPress ? '>' : '');

function describeSwitch(isOn: boolean | undefined): string {
  if (isOn === undefined) return '--';
  return isOn ? 'on' : 'off';
}

function describeRow(row: SettingsRow): string {
  switch (row.kind) {
    case 'section':
      return `# ${row.label}`;
    case 'value': {
      const value = row.value ? `=${row.value}` : '';
      return `${row.label}${row.detail ?? ''}${value}${describeButtons(row)}`;
    }
    case 'switch':
      return `${row.label}=${describeSwitch(row.on)}${describeButtons(row)}`;
    case 'options':
      return `${row.label}=${row.choices.find(({ value }) => value === row.selected)?.label ?? 'none'}`;
    case 'list':
    case 'slider':
      return `${row.label}=${row.value}`;
    default:
      return row.label;
  }
}

export function createRowTester(page: { rows: SettingsRows }) {
  /** The rows without those that only start a new card and have no title. */
  const visibleRows = () => page.rows.filter((row): row is SettingsRow => !!row && row.label !== undefined);
  const findRow = (id: string) => visibleRows().find(row => row.id === id);
  return {
    /** The visible rows as "label=value", followed by "*" for an icon and by ">" if the row can be tapped. */
    lines: () => visibleRows().map(describeRow),
    line(id: string) {
      const row = findRow(id);
      return row && describeRow(row);
    },
    /**
     * Taps a row or changes its switch. `target` is "icon" or "label" to tap that part of the row, the label of a
     * choice, or the new value of a slider.
     */
    tap(id: string, target?: string | number): void {
      const row = findRow(id);
      switch (row?.kind) {
        case 'value':
        case 'switch':
          if (target === 'icon') row.iconButton!.onPress();
          else if (row.kind === 'switch' && target === undefined) row.onSwitch(!row.on);
          else row.onPress!();
          break;
        case 'options':
        case 'list':
          row.onChoice(row.choices.find(({ label }) => label === target)!.value);
          break;
        case 'slider':
          row.onSlidingComplete!(Number(target));
          break;
        default:
          throw new Error(`nothing to tap in ${id}`);
      }
    },
  };
}
