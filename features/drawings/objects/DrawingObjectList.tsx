/*
 * Lists the active chart's drawings with a search, and offers to select, rename, reorder, lock,
 * hide or delete them. Records and selection come from stores, while an action on a row leaves as
 * an event on the bus, so a row changes when the stores do. The filtered and reversed array is the
 * common basis: the virtualizer counts and keys it, rows take their record from it by index, and
 * the selection actions receive it as well.
 */
import { useVirtualizer } from '@tanstack/react-virtual'
import { BringToFront, Eye, EyeOff, Layers, Lock, LockOpen, Pencil, Search, SendToBack, Trash2 } from 'lucide-react'
import { useRef, useState, type MouseEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { isShownOnTimeframe, type TimeframeVisibility } from '#chart/drawings/model/DrawingStyle.ts'
import { useActiveDrawingRecords, useActiveDrawings } from '#chart/host/drawings/commands/activeDrawings.ts'
import { drawingToolIcon } from '#features/drawings/drawingIcons.ts'
import { useActiveChartSession } from '#market-data/freshness/useMarketDataStatus.ts'
import { isAiDrawing, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { NameField, RowButton, typeLabelOf } from './rowParts.tsx'
import { SelectionActions } from './SelectionActions.tsx'

/**
 * An estimate for rows not yet measured. Rendered rows report their real height, so a wrong value
 * shifts the scrollbar for a while and nothing more.
 */
const USUAL_ROW_HEIGHT_PX = 28

/** The drawings of the active chart, the topmost first. Only the rows in view exist. */
export function DrawingObjectList() {
  const { t } = useI18n()
  const records = useActiveDrawingRecords((active) => active.records)
  const canDraw = useActiveDrawings((active) => active.canDraw)
  const [query, setQuery] = useState('')
  const scrollRef = useRef<HTMLDivElement>(null)
  const wanted = toSearchText(query)
  // An empty search text means no filter. toReversed copies, which matters here: without a filter
  // this is the store's own array, and reversing it in place would change the order of the
  // drawings themselves.
  const shown = (wanted ? records.filter((record) => matches(record, wanted)) : records).toReversed()
  const list = useVirtualizer({
    count: shown.length,
    getScrollElement: () => scrollRef.current,
    // Keys by drawing and not by position, so that a measured height and an open name field stay
    // with their drawing when the filter or the order changes.
    getItemKey: (index) => shown[index]!.id,
    estimateSize: () => USUAL_ROW_HEIGHT_PX,
    overscan: 8,
  })

  // The list has the height of all rows together, so the scrollbar is right although few rows
  // exist, and each is placed by its offset. The virtualizer reads data-index to know which row it
  // measures. An empty list has three causes, told apart by whether the chart takes drawings and
  // whether records exist that the search has hidden.
  return (
    <>
      <div className="drawing-objects__bar">
        <SearchField
          aria-label={t('configUi.drawing.manager.search')}
          value={query}
          onChange={(event) => setQuery(event.target.value)}
        />
      </div>
      <div ref={scrollRef} className="drawing-objects__rows">
        {shown.length === 0 && !canDraw && (
          <EmptyState icon={<Icon icon={Layers} size="lg" />} title={t('configUi.drawing.derivedAxisUnsupported')} />
        )}
        {shown.length === 0 && canDraw && (
          <EmptyState
            icon={<Icon icon={records.length > 0 ? Search : Layers} size="lg" />}
            title={t(records.length > 0 ? 'configUi.drawing.manager.noMatch' : 'configUi.drawing.manager.emptyTitle')}
            description={records.length === 0 && t('configUi.drawing.manager.emptyDesc')}
          />
        )}
        <ul aria-label={t('configUi.drawing.manager.objectsTab')} style={{ height: list.getTotalSize() }}>
          {list.getVirtualItems().map(({ key, index, start }) => (
            <li key={key} ref={list.measureElement} data-index={index} style={{ top: start }}>
              <ObjectRow record={shown[index]!} />
            </li>
          ))}
        </ul>
      </div>
      <SelectionActions shown={shown} />
    </>
  )
}

function ObjectRow({ record }: { record: DrawingRecord }) {
  const { t } = useI18n()
  const { id, type } = record
  // The timeframe is all that a row needs of the session, so it asks for it without candles.
  const { timeframe } = useActiveChartSession({ includeCandles: false })
  // Selects a yes or no and not the list of ids, so a new selection concerns just the rows whose
  // own answer changes.
  const isSelected = useDrawingsStore(({ selectedDrawingIds }) => selectedDrawingIds.includes(id))
  const customTimeframes = useAppStore((workspace) => workspace.customTimeframes)
  const [isRenaming, setRenaming] = useState(false)
  const { ownName, groupName } = namesOf(record)
  const typeLabel = typeLabelOf(type)
  const name = ownName || typeLabel
  // Missing fields mean visible and unlocked: a drawing is hidden by an explicit false and locked
  // by an explicit true.
  const visible = record.visible !== false
  const locked = record.locked === true
  const timeframes = fieldsOf(record.style)['timeframeVisibility'] as TimeframeVisibility | undefined
  // Derives both texts from one action: "lock" reads the keys ending in "lock" and "lockAria". The
  // lock and eye buttons name what a click will do, while their icons show the present state.
  const texts = (action: string) => ({
    tooltip: t(`configUi.drawing.manager.${action}`),
    'aria-label': t(`configUi.drawing.manager.${action}Aria`, { name }),
  })

  function select({ ctrlKey, metaKey, shiftKey }: MouseEvent): void {
    // Ctrl or Cmd wins when Shift is held as well, and a plain click replaces the selection.
    eventBus.emit('drawing:select', { id, mode: ctrlKey || metaKey ? 'toggle' : shiftKey ? 'add' : 'replace' })
  }
  // Undefined means that the field closed without a new name. An empty text does go out, since a
  // drawing with an empty name shows its type's label again.
  function endRenaming(typed?: string): void {
    setRenaming(false)
    // The type's label that was left as it stood is no name: it would stay behind in the old language.
    if (typed !== undefined && typed !== name) eventBus.emit('drawing:updateMetadata', { id, name: typed })
  }

  const renameLabel = t('configUi.common.renameTarget', { name })
  // Leaves early only after the hooks above, which React needs to be called in the same order in
  // both states.
  if (isRenaming)
    return (
      <div className="drawing-objects__row">
        <NameField label={renameLabel} name={name} onEnd={endRenaming} />
      </div>
    )
  // The lock and visibility events carry the state that is wanted and not a request to flip it, so
  // the same event sent twice asks for the same result.
  return (
    <div className="drawing-objects__row" data-hidden={!visible} data-selected={isSelected}>
      <button
        type="button"
        className="drawing-objects__name"
        title={ownName ? `${ownName} · ${typeLabel}` : typeLabel}
        aria-pressed={isSelected}
        onClick={select}
        onDoubleClick={() => setRenaming(true)}
      >
        <Icon icon={drawingToolIcon(type)} />
        <span>
          {name}
          {ownName && <small>{typeLabel}</small>}
        </span>
        {isAiDrawing(record) && <Badge>AI</Badge>}
        {!isShownOnTimeframe(timeframes, timeframe, customTimeframes) && (
          <Badge>{t('configUi.drawing.manager.timeframeHiddenBadge')}</Badge>
        )}
        {groupName && <Badge>{groupName}</Badge>}
      </button>
      <div className="drawing-objects__actions">
        <RowButton
          icon={Pencil}
          tooltip={t('configUi.drawing.manager.renameTooltip')}
          aria-label={renameLabel}
          onClick={() => setRenaming(true)}
        />
        <RowButton
          icon={BringToFront}
          {...texts('bringToFront')}
          onClick={() => eventBus.emit('drawing:bringToFront', { id })}
        />
        <RowButton
          icon={SendToBack}
          {...texts('sendToBack')}
          onClick={() => eventBus.emit('drawing:sendToBack', { id })}
        />
        <RowButton
          icon={Trash2}
          className="drawing-objects__danger"
          tooltip={t('configUi.common.delete')}
          aria-label={t('configUi.drawing.manager.deleteAria', { name })}
          onClick={() => eventBus.emit('drawing:deleteById', { id })}
        />
        <RowButton
          icon={locked ? Lock : LockOpen}
          {...texts(locked ? 'unlock' : 'lock')}
          data-stays={locked}
          onClick={() => eventBus.emit('drawing:toggleLock', { id, locked: !locked })}
        />
        <RowButton
          icon={visible ? Eye : EyeOff}
          {...texts(visible ? 'hide' : 'show')}
          data-stays={!visible}
          onClick={() => eventBus.emit('drawing:toggleVisible', { id, visible: !visible })}
        />
      </div>
    </div>
  )
}

/** The metadata of a stored record may hold anything. */
function namesOf({ metadata }: DrawingRecord): { ownName: string; groupName: string } {
  const { name, groupName } = fieldsOf(metadata)
  // Anything but text, and text of blanks alone, becomes an empty string, so callers need just one
  // test for "no name".
  const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
  return { ownName: text(name), groupName: text(groupName) }
}

/**
 * One hit among own name, group, type label and text is enough, so a renamed trend line is still
 * found by its type. The label is the translated one, and the text may be missing or of another
 * type, hence the check before the search.
 */
function matches(record: DrawingRecord, wanted: string): boolean {
  const { ownName, groupName } = namesOf(record)
  return [ownName, groupName, typeLabelOf(record.type), record['text']].some(
    (text) => typeof text === 'string' && holdsSearchText(text, wanted),
  )
}
