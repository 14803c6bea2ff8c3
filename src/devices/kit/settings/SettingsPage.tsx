/** Draws any settings page: its rows in cards, the delete bar below them, and the dialogs of its blocks. */
import type { ReactNode } from 'react';

import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Card, Page } from '../../../widgets/Page';
import { DeleteConfirm } from '../binding/DeleteConfirm';
import { RenameDialog } from '../binding/RenameDialog';
import { BusyOverlayView, UpgradeOverlay } from '../link/BusyOverlayView';
import type { BusyOverlay } from '../link/BusyOverlay';
import type { ProductInfo } from './ProductInfo';
import { RowView } from './RowView';
import type { SettingsRows, SettingsRow } from './rows';
import type { Upgrades } from './Upgrades';

export interface SettingsPageProps {
  rows: SettingsRows;
  /** The right sides of the rows of the kind "own", by their ids. */
  ownElements?: Record<string, ReactNode>;
  /** Brings the rename dialog and, with `deletable`, the delete bar. */
  info?: ProductInfo;
  deletable?: boolean;
  busy?: BusyOverlay;
  upgrades?: Upgrades;
  /** Dialogs of the page's own. */
  children?: ReactNode;
}

function groupIntoCards(rows: SettingsRows) {
  const cards: { id: string; title?: string; rows: SettingsRow[] }[] = [{ id: '', rows: [] }];
  for (const row of rows) {
    const card = cards.at(-1)!;
    if (!row) continue;
    if (row.kind !== 'section') card.rows.push(row);
    // A title whose own rows are all away heads the next ones.
    else if (row.label || card.rows.length) cards.push({ id: row.id, title: row.label, rows: [] });
  }
  return cards.filter(card => card.rows.length);
}

export function SettingsPage({ rows, ownElements, info, deletable, busy, upgrades, children }: SettingsPageProps) {
  const deleteBar = info && deletable && (
    <Button
      text={t('删除')}
      tone="delete"
      onPress={() => (info.binding.state.shanChuSheBeiTiShiVisible = true)}
      testID="delete"
    />
  );
  return (
    <Page footer={deleteBar} testID="settings-page">
      {groupIntoCards(rows).map(card => (
        <Card key={card.id} title={card.title}>
          {card.rows.map(row => (
            <RowView key={row.id} row={row} last={row === card.rows.at(-1)} ownElement={ownElements?.[row.id]} />
          ))}
        </Card>
      ))}
      {children}
      {info ? <RenameDialog inSettings binding={info.binding} /> : null}
      {info ? <DeleteConfirm binding={info.binding} /> : null}
      {busy ? <BusyOverlayView busy={busy} /> : null}
      {upgrades ? <UpgradeOverlay upgrade={upgrades.wifi} /> : null}
      {upgrades ? <UpgradeOverlay upgrade={upgrades.product} /> : null}
    </Page>
  );
}
