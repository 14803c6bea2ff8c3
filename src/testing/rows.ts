/** Reads and works the rows of a settings page without drawing them. */
import type { Rows, SettingsRow } from '../devices/kit/settings/rows';

function lineOf(row: SettingsRow): string {
  switch (row.kind) {
    case 'section':
      return `# ${row.label}`;
    case 'value':
      return `${row.label}${row.detail ?? ''}${row.value ? `=${row.value}` : ''}${row.icon ? '*' : ''}${row.onPress ? '>' : ''}`;
    case 'switch':
      return `${row.label}=${row.on === undefined ? '--' : row.on ? 'on' : 'off'}${row.icon ? '*' : ''}${row.onPress ? '>' : ''}`;
    case 'options':
      return `${row.label}=${row.choices.find(({ value }) => value === row.marked)?.label ?? 'none'}`;
    case 'list':
    case 'slider':
      return `${row.label}=${row.value}`;
    default:
      return row.label;
  }
}

export function testRows(page: { rows: Rows }) {
  const shown = () => page.rows.filter((row): row is SettingsRow => !!row && row.label !== undefined);
  const find = (id: string) => shown().find(row => row.id === id);
  return {
    /** As "label=value"; ">" where a tap does something, "*" for an icon. */
    lines: () => shown().map(lineOf),
    line(id: string) {
      const row = find(id);
      return row && lineOf(row);
    },
    /** Taps a row, flips its switch, or with `what` taps its "icon", its "label" or a choice, or lets its slider go. */
    tap(id: string, what?: string | number): void {
      const row = find(id);
      if (row?.kind === 'value') (what === 'icon' ? row.icon!.onPress : row.onPress!)();
      else if (row?.kind === 'switch') {
        if (what === undefined) row.onSwitch(!row.on);
        else (what === 'icon' ? row.icon!.onPress : row.onPress!)();
      } else if (row?.kind === 'options' || row?.kind === 'list')
        row.onChoice(row.choices.find(({ label }) => label === what)!.value);
      else if (row?.kind === 'slider') row.onSlidingComplete!(Number(what));
      else throw new Error(`nothing to tap in ${id}`);
    },
  };
}
