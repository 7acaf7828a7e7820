import { X } from 'lucide-react'
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { AnswerDataTableView } from '#agent/answers/blocks/table/AnswerDataTableView.tsx'
import { useInstrumentDisabledReason } from '#agent/answers/useInstrumentDisabledReason.ts'
import { buildScreenChips, screenPathLabel, type ScreenChip } from '#agent/screener/screenChips.ts'
import { ScreenChipEditor } from '#agent/screener/ScreenChipEditor.tsx'
import { useScreenCatalog } from '#agent/screener/screenCatalog.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { resolveAndOpenStock } from '#market-data/instruments/resolveAndOpenStock.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import type { ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useScreeningOff } from '#agent/screener/useScreeningOff.ts'
import type { LocalScreenRecord } from './localScreenRecords.ts'
import { describeScreenError, FIRST_PAGE_ROWS, loadLocalScreenPage, MAX_ROWS, readAllRows } from './runScreen.ts'
import {
  formatScreenCells,
  screenRowInstrument,
  screenViewFromRun,
  tableColumnsOf,
  type ScreenView,
} from './screenViews.ts'
import '#agent/screener/screener.css'

export type ScreenRecordChange = Partial<Pick<LocalScreenRecord, 'spec' | 'specHash' | 'tradeDate' | 'edited'>>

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
  const { t } = useI18n()
  const [view, setView] = useState(result)
  const isOff = useScreeningOff()
  const card = useRef<HTMLElement>(null)
  useEffect(() => {
    if (isNew) card.current?.scrollIntoView({ block: 'nearest' })
  }, [isNew])
  const [running, setRunning] = useState<'rerun' | 'expand'>()
  const [failure, setFailure] = useState<{ text: string; invalid: ReadonlyMap<string, string>; retry: () => void }>()
  const [edited, setEdited] = useState<ScreenChip | 'new'>()
  const operation = useRef<AbortController>(undefined)
  const { catalog } = useScreenCatalog(record.spec.market)
  useEffect(() => () => operation.current?.abort(), [])
  // Other cards of the conversation may change while this one waits for its answer.
  const tellChange = useEffectEvent(onChange)

  async function run(name: 'rerun' | 'expand', work: (signal: AbortSignal) => Promise<void>): Promise<void> {
    operation.current?.abort()
    const own = (operation.current = new AbortController())
    setRunning(name)
    setFailure(undefined)
    try {
      await work(own.signal)
    } catch (error) {
      if (own.signal.aborted || isAbortError(error)) return
      setFailure({
        ...describeScreenError(error, catalog ? buildScreenChips(record.spec, catalog) : []),
        retry: () => void run(name, work),
      })
    } finally {
      if (operation.current === own) setRunning(undefined)
    }
  }
  const rerun = (spec = record.spec) => {
    void run('rerun', async (signal) => {
      const { tradeDate, edited, specHash: before } = record
      const next = await chartAgentApi.runScreen({ ...spec, offset: 0, limit: FIRST_PAGE_ROWS, tradeDate }, signal)
      if (signal.aborted) return
      setView(screenViewFromRun(next))
      const { specHash } = next
      tellChange({
        spec: next.spec,
        specHash,
        tradeDate: next.tradeDate,
        edited: edited === true || specHash !== before,
      })
    })
  }
  const readFirst = useEffectEvent((signal: AbortSignal) => {
    loadLocalScreenPage(record, signal).then(
      (page) => signal.aborted || setView(screenViewFromRun(page)),
      (error) => {
        if (signal.aborted || isAbortError(error)) return
        setFailure({ ...describeScreenError(error, []), retry: () => rerun() })
      },
    )
  })
  const isMissing = !view && !isOff
  useEffect(() => {
    if (!isMissing) return undefined
    const load = new AbortController()
    readFirst(load.signal)
    return () => load.abort()
  }, [isMissing])

  const expand = () => void run('expand', (signal) => readAllRows(view!, signal, setView))

  return (
    <section ref={card} className="screen-result" aria-label={t('chartAgentScreen.card.title')}>
      <header>
        <strong>{t('chartAgentScreen.card.title')}</strong>
        <span>{record.tradeDate}</span>
        {onRemove && (
          <IconButton
            size="sm"
            icon={<Icon icon={X} size="sm" />}
            aria-label={t('chartAgentScreen.card.remove')}
            onClick={onRemove}
          />
        )}
      </header>
      {isOff && <p>{t('chartAgentScreen.errors.replayUnavailable')}</p>}
      {catalog && !isOff && (
        <ScreenChipEditor
          spec={record.spec}
          catalog={catalog}
          edited={edited}
          onEdit={setEdited}
          invalid={failure?.invalid}
          disabled={running !== undefined}
          onChange={rerun}
        />
      )}
      {!isOff && !view && !failure && <SkeletonRows />}
      {!isOff && view && <Result view={view} catalog={catalog} />}
      {failure && (
        <ErrorLine>
          {failure.text}{' '}
          <Button size="sm" onClick={failure.retry}>
            {t('common.retry')}
          </Button>
        </ErrorLine>
      )}
      {!isOff && view && (
        <footer>
          {view.rows.length < Math.min(view.totalMatched, MAX_ROWS) && (
            <Button size="sm" loading={running === 'expand'} onClick={expand}>
              {t('chartAgentScreen.card.expand', { count: Math.min(view.totalMatched, MAX_ROWS) })}
            </Button>
          )}
          {view.rows.length > 0 && <AddToWatchlist view={view} />}
          <Button size="sm" variant="ghost" loading={running === 'rerun'} onClick={() => rerun()}>
            {t('chartAgentScreen.card.rerun')}
          </Button>
        </footer>
      )}
    </section>
  )
}

function Result({ view, catalog }: { view: ScreenView; catalog: ScreenCatalog | undefined }) {
  const { t, locale } = useI18n()
  const { columns, rows, totalMatched, universeRows, notes, relaxations, spec } = view
  const disabledReason = useInstrumentDisabledReason()
  const cells = useMemo(() => formatScreenCells(columns, rows, locale), [columns, rows, locale])
  const [idColumn, nameColumn] = ['instrument', 'text'].map((kind) =>
    columns.findIndex((column) => column.kind === kind),
  )
  const idOf = (row: number) => String(rows[row]?.[idColumn!] ?? '')
  if (totalMatched === 0) {
    return (
      <div role="status">
        <p>{t('chartAgentScreen.card.empty', { total: universeRows })}</p>
        {catalog && relaxations.length > 0 && (
          <ul>
            {relaxations.map(({ path, count }) => (
              <li key={path}>
                {t('chartAgentScreen.card.relaxation', { condition: screenPathLabel(spec, path, catalog), count })}
              </li>
            ))}
          </ul>
        )}
      </div>
    )
  }
  return (
    <>
      <p>{t('chartAgentScreen.card.matched', { count: totalMatched, total: universeRows })}</p>
      <AnswerDataTableView
        label={t('chartAgentScreen.card.title')}
        columns={tableColumnsOf(columns)}
        rows={cells}
        sortable
        rowAction={{
          column: nameColumn!,
          available: (row) => idOf(row) !== '',
          label: (row) => t('chartAgentScreen.card.open', { name: cells[row]![nameColumn!]!.text }),
          onOpen: (row) => resolveAndOpenStock({ displaySymbol: '', market: '', instrumentId: idOf(row) }),
          disabledReason: () => disabledReason,
        }}
      />
      {notes.map((note) => (
        <p key={note} className="screen-result__note">
          {note}
        </p>
      ))}
    </>
  )
}

function AddToWatchlist({ view }: { view: ScreenView }) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const groups = useAppStore((state) => state.watchlistGroups)
  const [isAdding, setAdding] = useState(false)
  const [outcome, setOutcome] = useState('')
  async function add(groupId?: string): Promise<void> {
    dropdown.onClose()
    const stocks = stocksOf(view)
    if (isAdding || stocks.length === 0) return
    setAdding(true)
    try {
      setOutcome(await addStocks(stocks, groupId))
    } catch {
      notify.warning(t('reviewFlow.recap.addWatchlistRetry'), { priority: 'ambient' })
    } finally {
      setAdding(false)
    }
  }
  const label = t('chartAgentScreen.card.addToWatchlist')
  return (
    <>
      <Button size="sm" loading={isAdding} aria-haspopup="menu" {...button}>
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
  const { watchlist } = useAppStore.getState()
  const idColumn = columns.findIndex(({ kind }) => kind === 'instrument')
  const nameColumn = columns.findIndex(({ key }) => key === 'name')
  return rows.flatMap(
    (row) => screenRowInstrument(String(row[idColumn] ?? ''), String(row[nameColumn] ?? ''), watchlist) ?? [],
  )
}

async function addStocks(stocks: ReturnType<typeof stocksOf>, groupId: string | undefined): Promise<string> {
  const { addManyToWatchlist, watchlistGroups } = useAppStore.getState()
  const { success, grouped, failed, noData, duplicate } = await addManyToWatchlist(stocks, groupId)
  const [added, missed] = [success + grouped, failed + noData]
  if (missed > 0) {
    notify.warning(t('reviewFlow.recap.addWatchlistPartial', { added, failed: missed }), { priority: 'ambient' })
  }
  if (added > 0) return t('chartAgentScreen.card.watchlistAdded', { count: added })
  if (duplicate === 0 || missed > 0) return ''
  const group = watchlistGroups.find(({ id }) => id === groupId)?.name
  return group ? t('reviewFlow.recap.addWatchlistAllInGroup', { group }) : t('reviewFlow.recap.addWatchlistAllIn')
}
