/** Draws a settings page: the rows in cards, the delete button below them, and the dialogs. */
import type { ReactNode } from 'react';

import { t } from '../../../shell/i18n';
import { Button } from '../../../widgets/buttons/Button';
import { Card, Page } from '../../../widgets/Page';
import { TapGuardedRow } from '../../../widgets/TapGuardedRows';
import { useRecentlyMovedRows } from '../../../widgets/useRecentlyMoved';
import { ConfirmDeleteDialog } from '../binding/ConfirmDeleteDialog';
import { RenameDialog } from '../binding/RenameDialog';
import { BusyOverlayView, UpgradeOverlay } from '../link/BusyOverlayView';
import type { BusyOverlay } from '../link/BusyOverlay';
import type { ProductInfo } from './ProductInfo';
import { SettingsRowView } from './SettingsRowView';
import type { SettingsRows, SettingsRow } from './rows';
import type { Upgrades } from './Upgrades';

export interface SettingsPageProps {
  rows: SettingsRows;
  /** The elements at the right of the rows of the kind "custom", by row id. */
  customElements?: Record<string, ReactNode>;
  /** Adds the rename dialog and, with `deletable`, the delete button. */
  info?: ProductInfo;
  deletable?: boolean;
  busy?: BusyOverlay;
  upgrades?: Upgrades;
  /** Further dialogs of the page. */
  children?: ReactNode;
}

function groupIntoCards(rows: SettingsRows) {
  const cards: { id: string; title?: string; rows: SettingsRow[] }[] = [{ id: '', rows: [] }];
  for (const row of rows) {
    if (!row) continue;
    const card = cards.at(-1)!;
    if (row.kind !== 'section') {
      card.rows.push(row);
      continue;
    }
    // A gap after a title without visible rows starts no new card, so the title applies to the next rows.
    const startsNewCard = row.label || card.rows.length > 0;
    if (startsNewCard) cards.push({ id: row.id, title: row.label, rows: [] });
  }
  return cards.filter(card => card.rows.length);
}

export function SettingsPage({ rows, customElements, info, deletable, busy, upgrades, children }: SettingsPageProps) {
  const deleteButton = info && deletable && (
    <Button
      text={t('删除')}
      tone="delete"
      onPress={() => (info.binding.state.shanChuSheBeiTiShiVisible = true)}
      testID="delete"
    />
  );
  const cards = groupIntoCards(rows);
  const shownRows = cards.flatMap(card => card.rows);
  const recentlyMoved = useRecentlyMovedRows(shownRows.map(({ id }) => id));
  return (
    <Page footer={deleteButton} testID="settings-page">
      {cards.map(card => (
        <Card key={card.id} title={card.title}>
          {card.rows.map(row => (
            <TapGuardedRow key={row.id} ignoresTaps={recentlyMoved.has(row.id)}>
              <SettingsRowView row={row} last={row === card.rows.at(-1)} customElement={customElements?.[row.id]} />
            </TapGuardedRow>
          ))}
        </Card>
      ))}
      {children}
      {info ? <RenameDialog inSettings binding={info.binding} /> : null}
      {info ? <ConfirmDeleteDialog binding={info.binding} /> : null}
      {busy ? <BusyOverlayView busy={busy} /> : null}
      {upgrades ? <UpgradeOverlay upgrade={upgrades.wifi} /> : null}
      {upgrades ? <UpgradeOverlay upgrade={upgrades.product} /> : null}
    </Page>
  );
}
