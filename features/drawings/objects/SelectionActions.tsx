/*
 * Renders the bulk actions for a multiple selection: group, delete, lock, hide, align and
 * distribute. It intersects the store's selected ids with the records the list passes in, and each
 * button emits an event on the bus with the resulting ids. Nothing is changed here directly; the
 * buttons take their look from the records, so they follow once new records arrive. The only local
 * state is whether the row of buttons has given way to the group name field.
 */
import {
  AlignCenterHorizontal,
  AlignCenterVertical,
  AlignEndHorizontal,
  AlignEndVertical,
  AlignHorizontalDistributeCenter,
  AlignStartHorizontal,
  AlignStartVertical,
  AlignVerticalDistributeCenter,
  Eye,
  EyeOff,
  Group,
  Lock,
  LockOpen,
  Trash2,
} from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { Glyph } from '#app/kit/button/Icon.tsx'
import type { AlignMode } from '#chart/drawings/selection/alignDrawings.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { NameField, RowButton } from './rowParts.tsx'

/**
 * The key order is also the order of the buttons, since the row is built from the keys of this
 * object. The Record type makes a new align mode a compile error until it has an icon here.
 */
const ALIGN_ICONS: Record<AlignMode, Glyph> = {
  left: AlignStartVertical,
  centerX: AlignCenterVertical,
  right: AlignEndVertical,
  top: AlignStartHorizontal,
  centerY: AlignCenterHorizontal,
  bottom: AlignEndHorizontal,
  distributeX: AlignHorizontalDistributeCenter,
  distributeY: AlignVerticalDistributeCenter,
}
/** Two drawings are always evenly spaced. */
const MIN_TO_DISTRIBUTE = 3

/** What can be done at once to the selected drawings, as far as the list shows them. */
export function SelectionActions({ shown }: { shown: readonly DrawingRecord[] }) {
  const { t } = useI18n()
  const selectedIds = useDrawingsStore((state) => state.selectedDrawingIds)
  const [isGrouping, setGrouping] = useState(false)
  const shownById = new Map(shown.map((record) => [record.id, record]))
  // Keeps the order of selection, not that of the list, and drops ids that are not shown. With a,
  // b and c selected and only c and a shown, the actions apply to a and c.
  const selected = selectedIds.flatMap((id) => shownById.get(id) ?? [])
  const ids = selected.map(({ id }) => id)
  // Counts the shown drawings, so three selected with one shown renders nothing. The return has to
  // stay below the hooks, which must run on every render.
  if (ids.length < 2) return null
  // Only an explicit false counts as hidden, so a record without the field is visible. A mixed
  // selection is therefore not hidden, and the button hides all of it; the next press shows all of
  // it. Locking works the same way with an explicit true.
  const areHidden = selected.every(({ visible }) => visible === false)
  const areLocked = selected.every(({ locked }) => locked === true)

  // Undefined means the name was cancelled, and nothing is emitted. An empty text is a real
  // answer: it is sent as an undefined group name, so the two cases must not be merged into one
  // falsy check.
  function endGrouping(typed?: string): void {
    setGrouping(false)
    if (typed !== undefined) eventBus.emit('drawing:updateMetadataByIds', { ids, groupName: typed || undefined })
  }

  return (
    <div className="drawing-objects__selection">
      {isGrouping ? (
        <div>
          <NameField
            label={t('configUi.drawing.manager.groupName')}
            name={selected.find(({ metadata }) => metadata?.groupName)?.metadata?.groupName ?? ''}
            onEnd={endGrouping}
          />
        </div>
      ) : (
        <div>
          <span>{t('configUi.drawing.manager.selectedCount', { count: ids.length })}</span>
          <RowButton icon={Group} tooltip={t('configUi.drawing.manager.group')} onClick={() => setGrouping(true)} />
          <RowButton
            icon={Trash2}
            className="drawing-objects__danger"
            tooltip={t('configUi.common.delete')}
            onClick={() => eventBus.emit('drawing:deleteByIds', { ids })}
          />
          <RowButton
            icon={areLocked ? Lock : LockOpen}
            tooltip={t(areLocked ? 'configUi.drawing.manager.unlock' : 'configUi.drawing.manager.lock')}
            onClick={() => eventBus.emit('drawing:setLockByIds', { ids, locked: !areLocked })}
          />
          <RowButton
            icon={areHidden ? EyeOff : Eye}
            tooltip={t(areHidden ? 'configUi.drawing.manager.show' : 'configUi.drawing.manager.hide')}
            onClick={() => eventBus.emit('drawing:setVisibilityByIds', { ids, visible: areHidden })}
          />
        </div>
      )}
      <div>
        {(Object.keys(ALIGN_ICONS) as AlignMode[]).map((mode) => (
          <RowButton
            key={mode}
            icon={ALIGN_ICONS[mode]}
            tooltip={t(`configUi.drawing.manager.align.${mode}`)}
            disabled={mode.startsWith('distribute') && ids.length < MIN_TO_DISTRIBUTE}
            onClick={() => eventBus.emit('drawing:align', { mode, ids })}
          />
        ))}
      </div>
    </div>
  )
}
