/*
 * Ranks industries or concepts by money flow and shows the members of the chosen one. The tab
 * component holds the ranking, the filter text and the choice; the ranked boards come from one
 * hook and the stocks matching the filter from another. Pressing a board chooses it directly,
 * while pressing a found stock first asks for the boards that stock belongs to. The selected board
 * is derived from the choice on each render, so it follows the ranking without being stored.
 */
import { ArrowDown, ArrowUp, ChevronLeft, Factory, Lightbulb, ListTree } from 'lucide-react'
import { useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { signedYiText } from '#app/i18n/numbers/yiTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { StatusLine } from '#app/kit/status/StatusLine.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { PickerListPlaceholder, PickerLoading } from '#features/picker/list/PickerListPlaceholder.tsx'
import { displayCodeOf, type PickerInstrument } from '#features/picker/PickerInstrument.ts'
import { MAX_KEYWORD_LENGTH } from '#features/picker/search/usePickerSearch.ts'
import { SEARCH_DEBOUNCE_MS } from '#features/picker/search/useScopedCatalogSearch.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { BoardKind } from '#market-data/reference/boardMoneyFlow.ts'
import { languageOfBoardName, useBoardNames } from '#market-data/reference/boardNames.ts'
import { marketSearchTexts } from '#packages/core/instruments/simplifiedText.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { getErrorDetail } from '#market-data/facade/MarketDataError.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { holdsSearchText } from '#packages/core/records/toSearchText.ts'
import { BoardMembers } from './BoardMembers.tsx'
import { useBoardCatalogSearch } from './useBoardCatalogSearch.ts'
import { BOARD_ORDERS, useBoardMoneyFlow, type BoardOrder, type PickerBoard } from './useBoardMoneyFlow.ts'
import './StockPickerBoardsTab.css'

const KIND_ICONS = { industry: Factory, concept: Lightbulb }
const KINDS: BoardKind[] = ['industry', 'concept']
const WINDOWS_DAYS = [1, 5, 20]

/**
 * Created once, outside the component: a new ref on each render would make React detach and attach
 * it again each time.
 */
const boardsAsOneStop = asOneStop('.board-item')

interface Ranking {
  kind: BoardKind
  /** Counted in trading days. */
  windowDays: number
  order: BoardOrder
}

/**
 * With a `searchHost` the filter field is drawn inside that element, but its text still lives in
 * this tab.
 */
interface StockPickerBoardsTabProps {
  autoFocusFilter?: boolean
  layout?: 'desktop' | 'mobile'
  /** The element that takes the filter field, in place of the tab's own bar. */
  searchHost?: HTMLElement | null
}

/** Industries and concepts ranked by their money flow, beside the members of the chosen one. A phone shows one side at a time. */
export function StockPickerBoardsTab({
  autoFocusFilter = false,
  layout = 'desktop',
  searchHost,
}: StockPickerBoardsTabProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const boardNameOf = useBoardNames()
  const isPhone = layout === 'mobile'
  const [ranking, setRanking] = useState<Ranking>({ kind: 'industry', windowDays: 1, order: 'flow-desc' })
  const [filter, setFilter] = useState('')
  /** A located stock has several boards, of which the first of the shown kind counts. */
  const [choice, setChoice] = useState<{ boardCodes: string[]; locatedCode?: string }>({ boardCodes: [] })
  // Code of the stock being located most recently. A ref fits because it must be readable after an
  // await and needs no render of its own.
  const latestLocating = useRef('')
  const flow = useBoardMoneyFlow(ranking.kind, ranking.windowDays, ranking.order)
  const found = useBoardCatalogSearch(filter, true, { debounceMs: SEARCH_DEBOUNCE_MS })
  // Searches the boards in their ranked order, so with several codes the highest-ranked match
  // wins. After a switch from industries to concepts, an industry code matches nothing and the
  // selection disappears; the choice itself is kept, so switching back brings it up again.
  const selected = flow.boards.find(({ code }) => choice.boardCodes.includes(code))

  // Clearing the ref makes a pending `locate` give up, so its late answer can't replace what the
  // user has just pressed. Without a board the selection is emptied, and `locatedCode` goes in
  // both cases.
  function choose(board?: PickerBoard): void {
    latestLocating.current = ''
    setChoice({ boardCodes: board ? [board.code] : [] })
  }

  // Choice and filter change only after the boards have arrived, so a failed request leaves the
  // screen as it was, apart from the warning.
  async function locate(stock: PickerInstrument): Promise<void> {
    const locatedCode = (latestLocating.current = toQualifiedCode(stock))
    try {
      const boardCodes = await marketDataApi.fetchBoardsOfStock(locatedCode)
      // The user may have located another stock or pressed a board during the request. The codes
      // then differ, and this answer is dropped.
      if (latestLocating.current !== locatedCode) return
      setChoice({ boardCodes, locatedCode })
      // The filter text was for finding the stock; left in place, it would hide boards whose names
      // don't match it, including the one just selected.
      setFilter('')
    } catch (failure) {
      const { message } = getErrorDetail(failure)
      notify.warning(t('chartUi.picker.locateFailed', { name: nameOf(stock) }), { description: message })
    }
  }

  // Built once and placed either in the bar or, through the portal, in the host element, so both
  // places share the same state and limits.
  const filterField = (
    <Input
      className="boards__filter"
      size="sm"
      fullWidth
      clearable
      autoFocus={autoFocusFilter}
      aria-label={t('chartUi.picker.filterBoards')}
      placeholder={t('chartUi.picker.filterBoards')}
      maxLength={MAX_KEYWORD_LENGTH}
      value={filter}
      onChange={(event) => setFilter(event.target.value)}
    />
  )

  // A phone swaps the ranking bar for a back button once a board is selected, while a wide screen
  // keeps both sides and lets a second press on the selected board clear it. The partial reason
  // appears as a notice only beside existing boards, since an empty list already shows it as its
  // error detail. `BoardMembers` is keyed by board code, so a change of board mounts a new
  // instance and no earlier members linger.
  return (
    <div className={classNames('boards', isPhone && 'boards--phone')}>
      {isPhone && selected ? (
        <Button variant="ghost" className="boards__back" icon={<Icon icon={ChevronLeft} />} onClick={() => choose()}>
          {boardNameOf(selected.name)}
        </Button>
      ) : (
        <div className="boards__bar">
          <RankingChoices value={ranking} onChange={setRanking} />
          {searchHost ? (
            createPortal(filterField, searchHost)
          ) : (
            <div className="boards__filter-place">{filterField}</div>
          )}
        </div>
      )}
      {flow.partialReason && flow.boards.length > 0 && (
        <InlineNotice className="picker-list__notice">{flow.partialReason}</InlineNotice>
      )}
      <div className="boards__sides">
        {!(isPhone && selected) && (
          <div className="boards__list">
            <BoardList
              flow={flow}
              found={found}
              selected={selected}
              onPress={(board) => choose(board === selected && !isPhone ? undefined : board)}
              onLocate={(stock) => void locate(stock)}
            />
          </div>
        )}
        {(selected || !isPhone) && (
          <div className="boards__members">
            {selected && flow.tradeDate ? (
              <BoardMembers
                key={selected.code}
                board={selected}
                tradeDate={flow.tradeDate}
                locatedCode={choice.locatedCode}
                isPhone={isPhone}
              />
            ) : (
              <div className="picker-placeholder">
                <EmptyState icon={<Icon icon={ListTree} size="lg" />} title={t('chartUi.picker.chooseBoard')} />
              </div>
            )}
          </div>
        )}
      </div>
      <p className="boards__date">
        {flow.tradeDate && t('chartUi.picker.flowDate', { date: dateKeyOfDay(dayOfDateKey(flow.tradeDate)) })}
      </p>
    </div>
  )
}

/**
 * Each control copies the ranking and replaces one field, so changing the kind keeps the window
 * and the order. The day counts travel as strings through the segmented control: 5 becomes "5" for
 * the option and a number again on change.
 */
function RankingChoices({ value, onChange }: { value: Ranking; onChange: (ranking: Ranking) => void }) {
  const { t } = useI18n()
  return (
    <>
      <Segmented
        size="sm"
        aria-label={t('chartUi.picker.boardKind')}
        options={KINDS.map((kind) => ({ value: kind, label: t(`dataUi.categories.${kind}`) }))}
        value={value.kind}
        onChange={(kind) => onChange({ ...value, kind })}
      />
      <Segmented
        size="sm"
        aria-label={t('chartUi.picker.flowWindow')}
        options={WINDOWS_DAYS.map((count) => ({
          value: String(count),
          label: t('chartUi.picker.windowDays', { count }),
        }))}
        value={String(value.windowDays)}
        onChange={(days) => onChange({ ...value, windowDays: Number(days) })}
      />
      <Select
        size="sm"
        aria-label={t('chartUi.picker.boardOrder')}
        options={Object.keys(BOARD_ORDERS).map((order) => ({
          value: order,
          label: t(`chartUi.picker.orders.${order}`),
        }))}
        value={value.order}
        onChange={(event) => onChange({ ...value, order: event.target.value as BoardOrder })}
      />
    </>
  )
}

interface BoardListProps {
  flow: ReturnType<typeof useBoardMoneyFlow>
  /** What the filter has found: its keyword, and the stocks whose boards can be located. */
  found: ReturnType<typeof useBoardCatalogSearch>
  selected: PickerBoard | undefined
  onPress: (board: PickerBoard) => void
  onLocate: (stock: PickerInstrument) => void
}

/**
 * Checks run from the broadest state to the narrowest: flow still loading, no boards at all, then
 * nothing left after filtering. The catalog search adds stocks below the boards and has its own
 * loading and failure states, so its failure does not hide boards that match.
 */
function BoardList({ flow, found, selected, onPress, onLocate }: BoardListProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const boardNameOf = useBoardNames()
  if (flow.loading) return <PickerLoading textKey="chartUi.picker.loadingBoardFlowText" />
  // An empty ranking is treated as a failed load, whatever the filter says, so the retry goes to
  // the flow and not to the search.
  if (flow.boards.length === 0) {
    return (
      <PickerListPlaceholder
        message={t('chartUi.indicatorHooks.boardFlowLoadFailed')}
        errorDetail={flow.partialReason ?? undefined}
        onRetry={flow.reload}
      />
    )
  }
  // Uses the keyword reported by the search and not the raw field text, so boards and stocks in
  // the list answer the same keyword.
  const searches = marketSearchTexts(found.keyword)
  // A board stays if its original name or its displayed name holds one of the search texts, so it
  // can be found in either form.
  const boards = flow.boards.filter(({ name }) =>
    [name, boardNameOf(name)].some((known) => searches.some((search) => holdsSearchText(known, search))),
  )
  // The failure takes the whole list only when no board matches; otherwise it becomes a status
  // line below the boards, with the same retry.
  if (boards.length === 0 && found.hasFailed) {
    return <PickerListPlaceholder message={t('chartUi.picker.loadFailedRetry')} onRetry={found.retry} />
  }
  if (boards.length + found.items.length === 0) {
    // "No match" may be claimed only once the catalog search has ended, since stocks can still
    // arrive.
    if (found.loading) return <PickerLoading />
    return <PickerListPlaceholder message={t('chartUi.picker.noSymbolMatch', { keyword: found.keyword })} />
  }
  // The selected board comes from the same `flow.boards` array, and filtering keeps its objects,
  // so comparing by identity is enough.
  return (
    <div ref={boardsAsOneStop} className="boards__scroll">
      {boards.map((board) => (
        <BoardListItem key={board.code} board={board} isSelected={board === selected} onClick={() => onPress(board)} />
      ))}
      {found.hasFailed && (
        <StatusLine isFailure action={{ label: t('common.retry'), onClick: found.retry }}>
          {t('chartUi.picker.loadFailedRetry')}
        </StatusLine>
      )}
      {found.items.length > 0 && <h3 className="boards__heading">{t('chartUi.picker.locateMember')}</h3>}
      {found.items.map((stock) => (
        <button key={stock.code} type="button" className="board-item" onClick={() => onLocate(stock)}>
          <span className="board-item__name">{nameOf(stock)}</span>
          <small>{displayCodeOf(stock)}</small>
        </button>
      ))}
    </div>
  )
}

function BoardListItem({
  board,
  isSelected,
  onClick,
}: {
  board: PickerBoard
  isSelected: boolean
  onClick: () => void
}) {
  const { t } = useI18n()
  const name = useBoardNames()(board.name)
  // `netAmount` may be null, and the badge is then left out instead of showing a zero that would
  // read as a real figure.
  const { kind, netAmount, memberCount } = board
  return (
    <button type="button" className="board-item" aria-pressed={isSelected} onClick={onClick}>
      <span className="board-item__name">
        <Icon icon={KIND_ICONS[kind]} size="sm" aria-hidden />
        <span title={name} lang={languageOfBoardName(name)}>
          {name}
        </span>
      </span>
      {netAmount !== null && <FlowBadge amountInYi={netAmount} />}
      <small className="board-item__facts">{`${memberCount} ${t('chartUi.picker.unitCount')}`}</small>
    </button>
  )
}

function FlowBadge({ amountInYi }: { amountInYi: number }) {
  // Tested after rounding to two decimals, so 0.004 and -0.004 both count as zero. Such a badge
  // gets neither colour nor arrow, and the text is made from a plain 0, which keeps a sign off an
  // amount shown as neutral.
  const isZero = Number(amountInYi.toFixed(2)) === 0
  const isInflow = amountInYi > 0
  return (
    <Badge
      kind="data"
      size="sm"
      {...(!isZero && {
        tone: isInflow ? 'up' : 'down',
        icon: <Icon icon={isInflow ? ArrowUp : ArrowDown} size="sm" />,
      })}
    >
      {signedYiText(isZero ? 0 : amountInYi)}
    </Badge>
  )
}
