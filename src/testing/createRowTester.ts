/** Reads and taps the rows of a settings page without rendering them. */
import type { SettingsRows, SettingsRow } from '../devices/kit/settings/rows';

function describeRow(row: SettingsRow): string {
  switch (row.kind) {
    case 'section':
      return `# ${row.label}`;
    case 'value':
      return `${row.label}${row.detail ?? ''}${row.value ? `=${row.value}` : ''}${row.iconButton ? '*' : ''}${row.onPress ? '>' : ''}`;
    case 'switch':
      return `${row.label}=${row.on === undefined ? '--' : row.on ? 'on' : 'off'}${row.iconButton ? '*' : ''}${row.onPress ? '>' : ''}`;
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
      if (row?.kind === 'value') (target === 'icon' ? row.iconButton!.onPress : row.onPress!)();
      else if (row?.kind === 'switch') {
        if (target === undefined) row.onSwitch(!row.on);
        else (target === 'icon' ? row.iconButton!.onPress : row.onPress!)();
      } else if (row?.kind === 'options' || row?.kind === 'list')
        row.onChoice(row.choices.find(({ label }) => label === target)!.value);
      else if (row?.kind === 'slider') row.onSlidingComplete!(Number(target));
      else throw new Error(`nothing to tap in ${id}`);
    },
  };
}
