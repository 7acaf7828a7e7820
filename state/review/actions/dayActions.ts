/*
 * Builds the actions that change one day's records: its notes, workflow, watch list, battle plan,
 * holding reviews and session. They reach the store through `get` and `set`, which aim either at
 * the day that the window shows or at the given one. A change is first written to the store as new
 * objects, then handed to `cloud`, in most cases with the value that stood before. Changes of the
 * watch list and the plan pass through `updateWorkflow`, which normalizes and saves the whole
 * workflow. Actions that build on a note's text flush pending edits first.
 */
import { t } from '#app/i18n/i18n.ts'
import { listSomeTexts } from '#app/i18n/joinTexts.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import {
  EMPTY_REVIEW_NOTES,
  type HoldingDecision,
  type HoldingReview,
  type NoteKey,
  type ReviewSession,
} from '#packages/core/review/records/ReviewDay.ts'
import {
  EMPTY_REVIEW_WORKFLOW,
  normalizeReviewWorkflow,
  type BattlePlanItem,
  type ReviewWorkflow,
} from '#packages/core/review/records/ReviewWorkflow.ts'
import {
  activeWatchItems,
  addWatchItemToList,
  cut,
  MAX_WATCH_ITEMS,
  reviewSymbolKey,
  type WatchItem,
  type WatchItemInput,
} from '#packages/core/review/records/watchItems.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { changeOnDay, fieldsOnDay, type DayAddress } from '#state/review/fieldsOnDay.ts'
import { type DayActions, type ReviewFields } from '#state/review/ReviewState.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import type { ReviewContext } from './ReviewContext.ts'
import { freshWorkflow } from './viewActions.ts'

/**
 * Applies when a note is edited by itself. Notes that come with an added item go through
 * `addWatchItemToList` instead.
 */
const MAX_WATCH_NOTE_LENGTH = 50
/**
 * The keys also decide which texts `upsertBattlePlanItem` takes from a patch, so a text without a
 * length here would be ignored.
 */
const PLAN_TEXT_LENGTHS = { priceLevel: 80, condition: 200, reason: 200 } as const
const PLAN_TEXTS = Object.keys(PLAN_TEXT_LENGTHS) as (keyof typeof PLAN_TEXT_LENGTHS)[]

/** Everything that belongs to the date under review, or to another day when one is given. */
export function createDayActions(
  { store, cloud }: Pick<ReviewContext, 'store' | 'cloud'>,
  day?: DayAddress,
): DayActions {
  // Reads the store on each call, so a step that follows a `set` sees its result. Fields taken
  // from an earlier call do not change with it.
  const get = () => (day ? fieldsOnDay(store.getState(), day) : store.getState())
  // The function form hands `changeOnDay` the state as it is at the moment of writing.
  const set = (change: Partial<ReviewFields>) =>
    store.setState((state) => (day ? changeOnDay(state, day, change) : change))

  const noteOf = (key: NoteKey) => get().notesByDate[get().reviewDate]?.[key] ?? ''

  function updateNote(key: NoteKey, text: string): void {
    const { notesByDate, reviewDate, reviewMarket: market } = get()
    const notes = notesByDate[reviewDate] ?? EMPTY_REVIEW_NOTES
    // Copies the notes instead of changing them in place, since they may be the shared
    // `EMPTY_REVIEW_NOTES`. `notes` therefore still holds the former text for the call below.
    set({ notesByDate: { ...notesByDate, [reviewDate]: { ...notes, [key]: text } }, lastSavedAt: Date.now() })
    cloud.saveReviewNote({ date: reviewDate, market }, key, text, notes[key])
  }

  /** It always saves, even when nothing has changed. */
  function updateWorkflow(edit: (workflow: ReviewWorkflow) => ReviewWorkflow): void {
    // Taken once, before the write, so that both calls of `freshWorkflow` start from the same
    // fields.
    const state = get()
    const { workflowByDate, reviewDate, reviewMarket: market } = state
    const before = workflowByDate[reviewDate] ?? freshWorkflow(state)
    // The store and the service get the same normalized workflow, whatever the edit returned.
    const workflow = normalizeReviewWorkflow(edit(before))
    set({ workflowByDate: { ...workflowByDate, [reviewDate]: workflow }, lastSavedAt: Date.now() })
    // The service knows nothing of a workflow that was only opened.
    const known = isSameJson(before, freshWorkflow(state)) ? EMPTY_REVIEW_WORKFLOW : before
    cloud.saveWorkflowToCloud({ date: reviewDate, market }, workflow, known)
  }

  const updateWatchItems = (edit: (items: WatchItem[]) => WatchItem[]) =>
    updateWorkflow((workflow) => ({ ...workflow, watchItems: edit(workflow.watchItems) }))

  function addWatchItems(inputs: readonly WatchItemInput[]): void {
    // Each input is added to the list that the one before it left, and all of them share a single
    // save.
    updateWatchItems((items) => inputs.reduce((list, input) => addWatchItemToList(list, input), items))
    tellLeftOut(inputs)
  }

  // Warns of inputs that did not get into the list. It compares them with the stored list, so it
  // has to run after the update.
  function tellLeftOut(inputs: readonly WatchItemInput[]): void {
    const { workflowByDate, reviewDate } = get()
    // Removed items are in this set too, so a carried item that stays removed is not reported as
    // left out.
    const watched = new Set(workflowByDate[reviewDate]?.watchItems.map(({ symbol }) => reviewSymbolKey(symbol)))
    const leftOut = inputs.filter(({ symbol }) => symbol.trim() && !watched.has(reviewSymbolKey(symbol)))
    if (leftOut.length === 0) return
    const names = listSomeTexts(leftOut.map(({ name, symbol }) => name || symbol))
    const message = t('stateUi.review.watchListFull', { max: MAX_WATCH_ITEMS, names })
    eventBus.emit('store:toast', { type: 'warning', message })
  }

  // Does nothing on a day without a session, and changes the store only. Telling the service is
  // left to the caller.
  function updateSession(edit: (session: ReviewSession) => ReviewSession): void {
    const { sessionsByDate, reviewDate } = get()
    const session = sessionsByDate[reviewDate]
    if (session) set({ sessionsByDate: { ...sessionsByDate, [reviewDate]: edit(session) } })
  }

  return {
    updateNote,
    updateWorkflow,

    appendNote(key, line) {
      // Writes what is still being typed into the store first. Otherwise the line would be added
      // to an older text.
      flushPendingNoteEdits()
      const text = noteOf(key)
      // A line break is put in only where one is lacking: "a" and "a\n" both become "a\nb", and an
      // empty note becomes "b".
      updateNote(key, text && !text.endsWith('\n') ? `${text}\n${line}` : text + line)
    },

    removeNoteLinesByPrefix(key, given) {
      const prefix = given.trim()
      if (!prefix) return
      flushPendingNoteEdits()
      const text = noteOf(key)
      // The blank after the prefix makes it match as a whole word: "09:30" takes "09:30 buy" but
      // not "09:30:15 sell".
      const isMeant = (line: string) => line.trim() === prefix || line.trim().startsWith(`${prefix} `)
      const lines = text.split('\n').filter((line) => !isMeant(line))
      const rest = lines
        .join('\n')
        .replaceAll(/\n{3,}/g, '\n\n')
        .trim()
      // The tidying of blank lines counts as a change, so a note can be saved even if no line
      // matched.
      if (rest !== text) updateNote(key, rest)
    },

    toggleMarketCheck: (key) =>
      updateWorkflow((workflow) => {
        // An unticked check loses its key instead of being stored as false.
        const { [key]: isTicked, ...others } = workflow.marketChecks
        return { ...workflow, marketChecks: isTicked ? others : { ...others, [key]: true } }
      }),

    upsertWatchItem: (input) => addWatchItems([input]),
    upsertWatchItems: addWatchItems,
    // The item stays in the list, marked as removed. That mark is what keeps
    // `carryWatchItemsFromDate` from bringing it back.
    removeWatchItem: (symbol) => updateWatchItems((items) => withItem(items, symbol, { status: 'removed' })),
    updateWatchItemNote: (symbol, note) =>
      updateWatchItems((items) => withItem(items, symbol, { note: cut(note, MAX_WATCH_NOTE_LENGTH) })),

    removeAllWatchItems() {
      const { workflowByDate, reviewDate } = get()
      // Has to be found out before the update, after which no item is active.
      const hasItems = activeWatchItems(workflowByDate[reviewDate]?.watchItems ?? []).length > 0
      const updatedAt = Date.now()
      updateWorkflow((workflow) => ({
        ...workflow,
        watchItems: workflow.watchItems.map((item) =>
          item.status === 'removed' ? item : { ...item, status: 'removed', updatedAt },
        ),
        watchCarryFromDate: 'cleared',
        completedAt: hasItems ? null : workflow.completedAt,
      }))
      // An already empty list only gets the mark "cleared". The completion, the selected stock and
      // the session stay as they are.
      if (!hasItems) return
      set({ selectedStockSymbol: '', selectedStockCandidate: null })
      updateSession((session) => ({ ...session, status: 'draft', completedAt: null, updatedAt }))
    },

    carryWatchItemsFromDate(date) {
      // The earlier day must already be in the store. If it is not, nothing is carried and nothing
      // is saved.
      const earlier = get().workflowByDate[date]
      if (!earlier) return
      const sourceLabel = t('residualUi.review.carriedFromYesterday')
      // New items go in front, so adding them from last to first keeps the earlier order.
      const carried = activeWatchItems(normalizeReviewWorkflow(earlier).watchItems).toReversed()
      // Starts from the items that the day already has. The id, status, stage and news events of
      // the earlier item are left behind, and its source label is replaced only if it has none.
      updateWorkflow((workflow) => ({
        ...workflow,
        watchItems: carried.reduce(
          (items, { id: _id, status: _status, stage: _stage, newsEventIds: _news, ...item }) =>
            addWatchItemToList(
              items,
              { ...item, sourceLabel: item.sourceLabel ?? sourceLabel, carriedFromDate: date },
              { reactivateRemoved: false },
            ),
          workflow.watchItems,
        ),
        watchCarryFromDate: date,
      }))
      tellLeftOut(carried)
    },

    upsertBattlePlanItem(symbol, patch) {
      const key = reviewSymbolKey(symbol)
      if (!key) return
      // A text counts as given when its key is present, so a blank reason clears the old one and a
      // missing key keeps it. A blank name or market is ignored instead.
      const texts = PLAN_TEXTS.flatMap((name) =>
        name in patch ? [[name, cut(patch[name], PLAN_TEXT_LENGTHS[name])]] : [],
      )
      const name = cut(patch.name, 120)
      const market = cut(patch.market, 20)
      const given = {
        ...(patch.stance && { stance: patch.stance }),
        ...(Object.fromEntries(texts) as Partial<BattlePlanItem>),
        ...(name && { name }),
        ...(market && { market }),
        updatedAt: Date.now(),
      }
      updateWorkflow((workflow) => {
        const items = workflow.battlePlanItems
        const isSame = (item: BattlePlanItem) => reviewSymbolKey(item.symbol) === key
        if (items.some(isSame)) {
          // The id, symbol and order stay, so patching "600519.SH" leaves an item stored as
          // "600519" under that spelling.
          return { ...workflow, battlePlanItems: items.map((item) => (isSame(item) ? { ...item, ...given } : item)) }
        }
        const own = upperText(symbol) || key
        // These are only defaults: `given` is spread over them, so "observe" holds when the patch
        // names no stance. The id comes from the key and is the same for every spelling of the
        // symbol.
        const added = {
          id: `battle:${key}`,
          symbol: own,
          name: own,
          market: '',
          stance: 'observe',
          order: items.length,
        }
        return { ...workflow, battlePlanItems: [...items, { ...added, ...given } as BattlePlanItem] }
      })
    },

    removeBattlePlanItem: (symbol) =>
      updateWorkflow((workflow) => ({
        ...workflow,
        battlePlanItems: workflow.battlePlanItems.filter(
          (item) => reviewSymbolKey(item.symbol) !== reviewSymbolKey(symbol),
        ),
      })),

    // An emptied memo is stored as null.
    setBattleMemo: (text) => updateWorkflow((workflow) => ({ ...workflow, battleMemo: text || null })),

    updateHoldingReview(holdingId, patch) {
      const { reviewDate, reviewMarket: market, holdingReviewsByDate, holdings } = get()
      const reviews = holdingReviewsByDate[reviewDate] ?? []
      const known = reviews.find((review) => review.holdingId === holdingId)
      const holding = holdings.find(({ id }) => id === holdingId)
      const now = Date.now()
      // A patch that has the key decides even with undefined, which clears the decision. The
      // fields below fall back on undefined or null, first to the day's review and then, for the
      // conclusion and the validity, to the holding. An empty conclusion is kept.
      const decision = 'decision' in patch ? patch.decision : (known?.decision ?? holding?.decision)
      const item = withoutUndefined<HoldingReview>({
        id: known?.id ?? `hr-${reviewDate}-${holdingId}`,
        reviewDate,
        holdingId,
        decision: decision as HoldingDecision | undefined,
        conclusion: patch.conclusion ?? known?.conclusion ?? holding?.reviewConclusion ?? '',
        thesisValidity: patch.thesisValidity ?? known?.thesisValidity ?? holding?.thesisValid,
        thesisFeedback: patch.thesisFeedback ?? known?.thesisFeedback ?? null,
        createdAt: known?.createdAt ?? now,
        updatedAt: now,
      })
      // Without a known review nothing is filtered out. Either way the new one goes to the end, so
      // there is no second review of the holding.
      const others = reviews.filter((review) => review !== known)
      set({ holdingReviewsByDate: { ...holdingReviewsByDate, [reviewDate]: [...others, item] }, lastSavedAt: now })
      cloud.saveHoldingReviewToCloud({ date: reviewDate, market }, item, known)
    },

    completeReview(payload) {
      const { reviewDate, reviewMarket: market, sessionsByDate, snapshotsByDate } = get()
      const { completedAt } = payload
      // The random part has seven characters: 0.5 is "0.i" in base 36, which gives "i000000". The
      // same id goes into the snapshot, to the service and back to the caller.
      const clientMutationId = `review-${reviewDate}-${Date.now()}-${Math.random().toString(36).slice(2, 9).padEnd(7, '0')}`
      const known = sessionsByDate[reviewDate]
      // The first completion is version 1. Reopening keeps the number, so completing again gives
      // 2.
      const version = (known?.currentSnapshotVersion ?? 0) + 1
      const session: ReviewSession = {
        id: known?.id ?? `session-${reviewDate}`,
        reviewDate,
        status: 'completed',
        completedAt,
        currentSnapshotVersion: version,
        createdAt: known?.createdAt ?? completedAt,
        updatedAt: completedAt,
      }
      const id = `snapshot-${clientMutationId}`
      const snapshot = { id, reviewDate, version, clientMutationId, payload, createdAt: completedAt }
      set({
        sessionsByDate: { ...sessionsByDate, [reviewDate]: session },
        snapshotsByDate: { ...snapshotsByDate, [reviewDate]: snapshot },
      })
      updateWorkflow((workflow) => ({ ...workflow, completedAt }))
      // `updateWorkflow` has just put the current time here, so the time of completion must be
      // written after it.
      set({ lastSavedAt: completedAt })
      cloud.completeReviewInCloud({ date: reviewDate, market }, clientMutationId, payload)
      return clientMutationId
    },

    reopenReview() {
      const { reviewDate, reviewMarket: market } = get()
      // The snapshot and its version stay. Only the session, if there is one, goes back to a
      // draft.
      updateSession((session) => ({ ...session, status: 'draft', completedAt: null, updatedAt: Date.now() }))
      updateWorkflow((workflow) => ({ ...workflow, completedAt: null }))
      cloud.reopenReviewInCloud({ date: reviewDate, market })
    },
  }
}

/**
 * Patches the items whose symbol has the same key, however it is written, and never adds one.
 * `updatedAt` stands last and so wins over one in the patch.
 */
function withItem(items: readonly WatchItem[], symbol: string, patch: Partial<WatchItem>): WatchItem[] {
  const key = reviewSymbolKey(symbol)
  const updatedAt = Date.now()
  return items.map((item) => (reviewSymbolKey(item.symbol) === key ? { ...item, ...patch, updatedAt } : item))
}
