/*
 * Shows one screen result as a card: its count and moment, its conditions or their editor, the
 * table, and a funnel when nothing matched. `useScreenResult` supplies the view and the ways to
 * search again or read more rows; the card adds names to that view and derives from it what to
 * show. The same table serves the narrow card and the enlarged dialog, so rows read in one appear
 * in both. Changes go up through `onChange`, and the owner must hand back the new record, because
 * the conditions are drawn from it.
 */
import { ChevronDown, Maximize2, Pencil, RefreshCw, X } from 'lucide-react'
import { useEffect, useMemo, useRef, useState, type ComponentProps } from 'react'
import { AnswerDataTableView } from '#agent/answers/blocks/table/AnswerDataTableView.tsx'
import { useInstrumentDisabledReason } from '#agent/answers/useInstrumentDisabledReason.ts'
import { buildScreenChips, removeChip, type ScreenChip } from '#agent/screener/screenChips.ts'
import { ScreenChipEditor } from '#agent/screener/ScreenChipEditor.tsx'
import { useScreenCatalog } from '#agent/screener/screenCatalog.ts'
import { t } from '#app/i18n/i18n.ts'
import { formatShortDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { DialogBody } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { resolveAndOpenStock } from '#market-data/instruments/resolveAndOpenStock.ts'
import { marketTimeZoneForMarket } from '#packages/core/markets/zones/marketTimeZone.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useScreeningOff } from '#agent/screener/useScreeningOff.ts'
import type { LocalScreenRecord } from './localScreenRecords.ts'
import { MAX_ROWS } from './runScreen.ts'
import { ScreenFunnel } from './ScreenFunnel.tsx'
import {
  formatScreenCells,
  withNames,
  narrowColumnsOf,
  screenRowInstrument,
  sortOf,
  tableColumnsOf,
  type ScreenView,
} from './screenViews.ts'
import { useScreenResult, type ScreenRecordChange } from './useScreenResult.ts'
import '#agent/screener/screener.css'

interface ScreenResultCardProps {
  record: LocalScreenRecord
  /** The result itself, when it has been read already. */
  result?: ScreenView | undefined
  /** It has just been run, and comes into view. */
  isNew?: boolean
  onChange: (change: ScreenRecordChange) => void
  /** Absent for a result that belongs to an answer. */
  onRemove?: () => void
}

/** What a screen has found, in the conversation in which it was run. */
export function ScreenResultCard({ record, result, isNew, onChange, onRemove }: ScreenResultCardProps) {
  // Hides the imported `t` inside the component. `addStocks`, which runs outside a component and
  // cannot use hooks, takes the imported one.
  const { t } = useI18n()
  const { catalog } = useScreenCatalog(record.spec.market)
  const isOff = useScreeningOff()
  // `running` tells which of the two actions is under way, so that only its own button looks busy
  // while the editor and the funnel are disabled by either. `rerun` takes a changed spec or
  // nothing, which is why the button wraps it: passed directly, it would get the click event as
  // its spec.
  const { view, running, failure, rerun, expand } = useScreenResult({ record, result, isOff, catalog, onChange })
  const card = useRef<HTMLElement>(null)
  useEffect(() => {
    if (isNew) card.current?.scrollIntoView({ block: 'nearest' })
  }, [isNew])
  const [isEditing, setEditing] = useState(false)
  // Kept here and not in the editor, so that `toggleEditing` can clear it.
  const [edited, setEdited] = useState<ScreenChip | 'new'>()
  const [isEnlarged, setEnlarged] = useState(false)

  const toggleEditing = () => {
    setEditing(!isEditing)
    // Without this the editor would open again on the condition that was being edited when it was
    // closed.
    setEdited(undefined)
  }
  const rerunWithout = (path: string) => {
    // The funnel knows only a path, so a bare target is built from it in place of a whole chip.
    rerun(removeChip(record.spec, { target: { kind: 'where', path } }))
  }
  const { nameOf } = useInstrumentNames()
  // While screening is off this is undefined even if a view exists, which hides the count, the
  // table, the funnel, the dialog and the footer's actions at once.
  const shown = useMemo(() => (isOff || !view ? undefined : withNames(view, nameOf)), [isOff, view, nameOf])
  // False while nothing has been read, so a loading card is not taken for one without matches.
  const isEmpty = shown?.totalMatched === 0
  // A search that matches more than `MAX_ROWS` counts as fully read once it holds that many rows.
  // With 3 matches and 2 rows the card still lacks one.
  const lacksRows = shown !== undefined && shown.rows.length < Math.min(shown.totalMatched, MAX_ROWS)
  // Left undefined when there is nothing more to read, which also tells the table that its rows
  // are complete.
  const readAll = lacksRows ? expand : undefined
  return (
    <section ref={card} className="screen-result" aria-label={t('chartAgentScreen.card.title')}>
      <header>
        <strong role="status">
          {isEmpty
            ? t('chartAgentScreen.card.none')
            : shown
              ? t('chartAgentScreen.card.found', { count: shown.totalMatched })
              : t('chartAgentScreen.card.title')}
        </strong>
        <span>{!isEmpty && momentOf(record, shown)}</span>
        {!isOff && !isEmpty && <Tool icon={Pencil} name="edit" aria-expanded={isEditing} onClick={toggleEditing} />}
        {!isOff && <Tool icon={RefreshCw} name="rerun" aria-busy={running === 'rerun'} onClick={() => rerun()} />}
        {shown && shown.rows.length > 0 && <Tool icon={Maximize2} name="enlarge" onClick={() => setEnlarged(true)} />}
        {onRemove && <Tool icon={X} name="remove" onClick={onRemove} />}
      </header>
      {isEmpty && <p>{momentOf(record, shown)}</p>}
      {isOff && <p>{t('chartAgentScreen.errors.replayUnavailable')}</p>}
      {catalog &&
        !isOff &&
        (isEditing ? (
          <ScreenChipEditor
            spec={record.spec}
            catalog={catalog}
            edited={edited}
            onEdit={setEdited}
            invalid={failure?.invalid}
            disabled={running !== undefined}
            onChange={rerun}
          />
        ) : (
          !isEmpty && (
            <p>
              {buildScreenChips(record.spec, catalog)
                .map(({ label }) => label)
                .join(' · ')}
            </p>
          )
        ))}
      {!isOff && !view && !failure && <SkeletonRows />}
      {shown && shown.totalMatched > 0 && <ScreenTable view={shown} readAll={readAll} />}
      {/* The head has the moment that the note of a search tells. */}
      {shown?.figuresAtMs === undefined && shown?.notes.map((note) => <p key={note}>{note}</p>)}
      {isEmpty && catalog && (
        <ScreenFunnel view={shown} catalog={catalog} disabled={running !== undefined} onLeaveOut={rerunWithout} />
      )}
      {failure && (
        <ErrorLine>
          {failure.text}{' '}
          <Button size="sm" onClick={failure.retry}>
            {t('common.retry')}
          </Button>
        </ErrorLine>
      )}
      {isEmpty && (
        <footer>
          <Button size="sm" aria-expanded={isEditing} onClick={toggleEditing}>
            {t('chartAgentScreen.card.edit')}
          </Button>
        </footer>
      )}
      {shown && shown.rows.length > 0 && (
        <footer>
          {lacksRows && (
            <Button
              size="sm"
              variant="ghost"
              className="screen-result__expand"
              loading={running === 'expand'}
              onClick={expand}
            >
              {t('chartAgentScreen.card.expand', { count: Math.min(shown.totalMatched, MAX_ROWS) })}
            </Button>
          )}
          <AddToWatchlist view={shown} />
        </footer>
      )}
      {shown && (
        <TitledDialog
          open={isEnlarged}
          onOpenChange={setEnlarged}
          title={t('chartAgentScreen.card.title')}
          size="xl"
          gradient={false}
          fillsNarrowWindow
        >
          <DialogBody className="answer-block__dialog">
            <ScreenTable view={shown} readAll={readAll} roomy onOpened={() => setEnlarged(false)} />
          </DialogBody>
        </TitledDialog>
      )}
    </section>
  )
}

/**
 * The icon and the accessible name are taken out of the button's props because `Tool` makes both
 * itself.
 */
interface ToolProps extends Omit<ComponentProps<typeof IconButton>, 'icon' | 'aria-label'> {
  icon: Glyph
  name: 'edit' | 'rerun' | 'enlarge' | 'remove'
}

function Tool({ icon, name, ...rest }: ToolProps) {
  const { t } = useI18n()
  // `name` is part of a translation key, so a new tool needs a text under `chartAgentScreen.card`
  // as well.
  const label = t(`chartAgentScreen.card.${name}`)
  return <IconButton size="xs" icon={<Icon icon={icon} size="sm" />} aria-label={label} title={label} {...rest} />
}

/** The moment of the figures, at the market's own time. A result of an answer knows only its day. */
function momentOf({ spec, tradeDate }: LocalScreenRecord, view: ScreenView | undefined): string {
  if (view?.figuresAtMs === undefined) return tradeDate
  // The time zone of the CN market is looked up through `SH`; other markets go by their own code.
  // Figures of 06:31 UTC thus read 14:31 for CN.
  return formatShortDateTimeInZone(view.figuresAtMs, marketTimeZoneForMarket(spec.market === 'CN' ? 'SH' : spec.market))
}

interface ScreenTableProps {
  view: ScreenView
  readAll: (() => void) | undefined
  /** In a window of its own, with all columns. */
  roomy?: boolean
  /**
   * Runs before a stock is opened, so the dialog can close and does not cover it.
   */
  onOpened?: () => void
}

function ScreenTable({ view, readAll, roomy = false, onOpened }: ScreenTableProps) {
  const { t, locale } = useI18n()
  const disabledReason = useInstrumentDisabledReason()
  const { columns, rows } = view
  // Holds positions in the view's full list of columns. Everything given to the table is arranged
  // by this list, so a column's place in the table is its place here.
  const shown = useMemo(
    () => (roomy ? columns.map((_, index) => index) : narrowColumnsOf(view)),
    [view, columns, roomy],
  )
  // All columns are formatted first and then picked, because `formatScreenCells` pairs columns
  // with raw rows by position.
  const cells = useMemo(() => {
    return formatScreenCells(columns, rows, locale).map((row) => shown.map((index) => row[index]))
  }, [columns, rows, locale, shown])
  const sort = sortOf(view)
  // A position in the full columns, unlike `nameColumn` below, as the id is read from the raw rows
  // and may not be among the columns shown.
  const idColumn = columns.findIndex(({ kind }) => kind === 'instrument')
  // Becomes empty text when the row, the column or the value is missing, and such a row cannot be
  // opened.
  const idOf = (row: number) => String(rows[row]?.[idColumn] ?? '')
  // A position among the shown columns, since the table and `cells` count that way.
  const nameColumn = shown.findIndex((index) => columns[index]!.key === 'name')
  return (
    <AnswerDataTableView
      label={t('chartAgentScreen.card.title')}
      columns={tableColumnsOf(shown.map((index) => columns[index]!))}
      rows={cells}
      // The first rows of a longer list are no list of their own: the dearest of them may be far from the dearest.
      sortable={view.totalMatched <= MAX_ROWS}
      readAll={readAll}
      defaultSort={sort && { ...sort, column: shown.indexOf(sort.column) }}
      roomy={roomy}
      isExcerpt={!roomy}
      rowAction={{
        column: nameColumn,
        available: (row) => idOf(row) !== '',
        label: (row) => t('chartAgentScreen.card.open', { name: cells[row]![nameColumn]!.text }),
        onOpen(row) {
          onOpened?.()
          // The instrument id alone identifies the stock; the symbol and the market are left
          // blank.
          resolveAndOpenStock({ displaySymbol: '', market: '', instrumentId: idOf(row) })
        },
        disabledReason: () => disabledReason,
      }}
    />
  )
}

/**
 * Adds the rows that have been read, not all that matched: with 3 matches and 2 rows, two stocks
 * at most are added. The button is busy during the work, and the outcome stays beside it as a
 * status.
 */
function AddToWatchlist({ view }: { view: ScreenView }) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const groups = useAppStore((state) => state.watchlistGroups)
  const [isAdding, setAdding] = useState(false)
  const [outcome, setOutcome] = useState('')
  async function add(groupId?: string): Promise<void> {
    // The menu closes first, even when the next check ends the call.
    dropdown.onClose()
    const stocks = stocksOf(view)
    // A second choice made while the first is still being added is dropped, so the two do not
    // overlap.
    if (isAdding || stocks.length === 0) return
    setAdding(true)
    try {
      // Empty text is a valid outcome and shows no status.
      setOutcome(await addStocks(stocks, groupId))
    } catch {
      // Reached when the whole call fails. Stocks missed one by one do not throw and are reported
      // by `addStocks`.
      notify.warning(t('reviewFlow.recap.addWatchlistRetry'), { priority: 'ambient' })
    } finally {
      // Runs after a failure too; otherwise the button would stay busy and refuse further tries.
      setAdding(false)
    }
  }
  const label = t('chartAgentScreen.card.addToWatchlist')
  return (
    <>
      <Button
        size="sm"
        loading={isAdding}
        iconRight={<Icon icon={ChevronDown} size="sm" />}
        aria-haspopup="menu"
        {...button}
      >
        {label}
      </Button>
      <MenuOrSheet {...dropdown} label={label}>
        <MenuItem label={t('chartAgentScreen.card.noGroup')} onClick={() => void add()} />
        {groups.map(({ id, name }) => (
          <MenuItem key={id} label={name} onClick={() => void add(id)} />
        ))}
      </MenuOrSheet>
      {outcome && <span role="status">{outcome}</span>}
    </>
  )
}

function stocksOf({ columns, rows }: ScreenView) {
  // Read at the moment of the click and not subscribed to, so a changed watchlist does not draw
  // the card again.
  const { watchlist } = useAppStore.getState()
  const idColumn = columns.findIndex(({ kind }) => kind === 'instrument')
  const nameColumn = columns.findIndex(({ key }) => key === 'name')
  // A row for which no instrument comes back turns into an empty list, which `flatMap` drops, so
  // the result may be shorter than the rows.
  return rows.flatMap(
    (row) => screenRowInstrument(String(row[idColumn] ?? ''), String(row[nameColumn] ?? ''), watchlist) ?? [],
  )
}

/**
 * Returns the text for the status beside the button, and itself warns of stocks that were missed.
 * Both can happen in one call.
 */
async function addStocks(stocks: ReturnType<typeof stocksOf>, groupId: string | undefined): Promise<string> {
  const { addManyToWatchlist, watchlistGroups } = useAppStore.getState()
  const { success, grouped, failed, noData, duplicate } = await addManyToWatchlist(stocks, groupId)
  // Four counts become two. With success 2, grouped 1, failed 1 and noData 0, three are added and
  // one is missed, so a warning appears and the status tells of three.
  const [added, missed] = [success + grouped, failed + noData]
  if (missed > 0) {
    notify.warning(t('reviewFlow.recap.addWatchlistPartial', { added, failed: missed }), { priority: 'ambient' })
  }
  if (added > 0) return t('chartAgentScreen.card.watchlistAdded', { count: added })
  // Past this line nothing was added or missed and there were duplicates, so the stocks were in
  // the list already. In other cases without an addition the status stays empty.
  if (duplicate === 0 || missed > 0) return ''
  // Without a group id no name is found, and the text speaks of the watchlist as a whole.
  const group = watchlistGroups.find(({ id }) => id === groupId)?.name
  return group ? t('reviewFlow.recap.addWatchlistAllInGroup', { group }) : t('reviewFlow.recap.addWatchlistAllIn')
}
