/*
 * Controls the window: whether it is open, which step, date and market it shows, and the user's
 * preferences. Opening may happen before the stored state has been read, so the date is set at
 * once, while the day's workflow and the load from the cloud wait for the read. The step asked for
 * and whether a minimized window follows the present are kept in the closure, outside the store.
 * Changing the market swaps the live days with those in the archive.
 */
import { latestBegunTradeDate } from '#packages/core/markets/settledDays.ts'
import { EMPTY_REVIEW_WORKFLOW, type ReviewWorkflow } from '#packages/core/review/records/ReviewWorkflow.ts'
import {
  DEFAULT_REVIEW_PREFERENCES,
  MAX_RULE_TEMPLATES,
  MAX_TEMPLATE_NAME_LENGTH,
  normalizeConvergeRules,
  normalizeReviewPreferences,
} from '#packages/core/review/records/ReviewPreferences.ts'
import { isReviewStepAvailable, REVIEW_MARKETS, type ReviewStepId } from '#packages/core/review/reviewMarkets.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import { NO_DAYS, type ReviewActions, type ReviewFields } from '#state/review/ReviewState.ts'
import { marketDaysOf } from '#state/review/storage/marketArchive.ts'
import type { ReviewContext } from './ReviewContext.ts'

type ViewActions = Pick<
  ReviewActions,
  | 'open'
  | 'close'
  | 'minimize'
  | 'setActiveStep'
  | 'setReviewDate'
  | 'setReviewMarket'
  | 'selectSector'
  | 'selectStock'
  | 'consumePlanStageRequest'
  | 'updatePreferences'
  | 'resetPreferences'
  | 'saveConvergeRuleTemplate'
>

/** What the review window shows, and how the user likes it. */
export function createViewActions({ store, days, whenRead }: ReviewContext): ViewActions {
  const { getState: get, setState: set } = store
  const showsPresent = () => get().reviewDate === latestBegunTradeDate(Date.now(), get().reviewMarket)
  /** A window that was put away with the present review comes back with the one that is the present one by then. */
  let followsPresent = false
  /** The step that was asked for since the window opened. Without one, it shows the stored step. */
  let askedStep: ReviewStepId | undefined
  return {
    open(step) {
      const { isOpen, isMinimized, reviewMarket } = get()
      // Opening from closed without a step forgets the earlier request, while a call on an open
      // window keeps it.
      askedStep = step ?? (isOpen ? askedStep : undefined)
      set({ isMinimized: false, isOpen: true, ...(step && { activeStep: step }) })
      // An open window keeps its date, with one exception: minimized on Tuesday while showing
      // Tuesday, it moves on when Wednesday's session has begun. Minimized on an older date, it
      // stays there.
      if (isOpen && !(isMinimized && followsPresent && !showsPresent())) return
      // Pending edits are handed over while the dates still name the day they were typed for, so
      // this must come before the dates change.
      flushPendingNoteEdits()
      const present = latestBegunTradeDate(Date.now(), reviewMarket)
      set({ reviewDate: present, notesDate: present })
      // Takes the date from the state and not from `present`, because the user may have chosen
      // another one during the read.
      const fillDay = () => {
        set((state) => showDate(state, state.reviewDate))
        void days.hydrateFromCloud()
      }
      const reading = whenRead()
      if (!reading) return fillDay()
      void reading.then(() => {
        // The user may have closed the window while the stored review was being read.
        if (!get().isOpen) return
        // The read can put the stored step in place, so the requested one is set again.
        if (askedStep) set({ activeStep: askedStep })
        fillDay()
      })
    },

    close: () => set({ isOpen: false }),
    minimize() {
      // A repeated call must not judge again: by then the present may have moved on, and the
      // window would wrongly count as showing an old date.
      if (get().isMinimized) return
      followsPresent = showsPresent()
      set({ isMinimized: true })
    },
    setActiveStep(activeStep) {
      askedStep = activeStep
      set({ activeStep })
    },
    setReviewDate: (date) => set({ reviewDate: date, notesDate: date }),

    setReviewMarket(market) {
      const { reviewMarket, isOpen } = get()
      if (!REVIEW_MARKETS.includes(market) || market === reviewMarket) return
      // A load under way was begun for the old market, so it is cancelled before the days are
      // swapped.
      days.cancel()
      set((state) => {
        const { marketArchive, reviewDate, notesDate, activeStep } = state
        // The new market's days leave the archive as they become the live ones, and the old
        // market's days take their place there under its own key.
        const { [market]: own, ...others } = marketArchive
        // The empty days come first, so a market without an archive starts blank instead of
        // showing the days of the one before.
        const shown = { ...state, ...NO_DAYS, ...(own && marketDaysOf(own)) }
        // showDate comes after the days because it may add a workflow to them. It picks the latest
        // begun trade date of the new market, not the date archived with it.
        return {
          ...marketDaysOf(shown),
          ...showDate(shown, latestBegunTradeDate(Date.now(), market)),
          reviewMarket: market,
          marketArchive: { ...others, [reviewMarket]: { ...marketDaysOf(state), reviewDate, notesDate } },
          activeStep: isReviewStepAvailable(market, activeStep) ? activeStep : 'market',
          hydratedDates: {},
          cloudLoading: false,
        }
      })
      if (isOpen) void days.hydrateFromCloud()
    },

    selectSector: (selectedSectorKind, selectedSectorId) => set({ selectedSectorKind, selectedSectorId }),
    selectStock: (candidate) =>
      set({ selectedStockCandidate: candidate, selectedStockSymbol: candidate?.symbol ?? '' }),
    consumePlanStageRequest: () => set({ planStageRequested: false }),

    updatePreferences: (patch) =>
      set(({ preferences }) => ({ preferences: normalizeReviewPreferences({ ...preferences, ...patch }) })),
    resetPreferences() {
      // Converge rules and their templates are left out on purpose of the patch, so a reset keeps
      // them.
      const { candidateLimit, defaultTimeframe, carryWatchItems } = DEFAULT_REVIEW_PREFERENCES
      get().updatePreferences({ candidateLimit, defaultTimeframe, carryWatchItems })
    },

    saveConvergeRuleTemplate(text) {
      const name = text.trim().slice(0, MAX_TEMPLATE_NAME_LENGTH)
      const { preferences } = get()
      const { convergeRules, convergeRuleTemplates: templates } = preferences
      // A known name is overwritten in its place under its old id, which also works when the list
      // is full. A new name then gives null, as does a blank one.
      const known = templates.find((template) => template.name === name)
      if (!name || (!known && templates.length >= MAX_RULE_TEMPLATES)) return null
      const id = known?.id ?? crypto.randomUUID()
      const saved = { id, name, rules: normalizeConvergeRules(convergeRules), updatedAt: Date.now() }
      const convergeRuleTemplates = known
        ? templates.map((template) => (template === known ? saved : template))
        : [...templates, saved]
      set({ preferences: normalizeReviewPreferences({ ...preferences, convergeRuleTemplates }) })
      return id
    },
  }
}

/** The workflow of a date that has never been opened. */
export function freshWorkflow({ preferences }: Pick<ReviewFields, 'preferences'>): ReviewWorkflow {
  return { ...EMPTY_REVIEW_WORKFLOW, watchResonanceTimeframe: preferences.defaultTimeframe }
}

/** A date that is opened gets a workflow, so that there is something to change. */
function showDate(state: ReviewFields, date: string): Partial<ReviewFields> {
  // An existing workflow is kept with the same map object. Just a date without one gets a new map.
  const { workflowByDate } = state
  return {
    reviewDate: date,
    notesDate: date,
    workflowByDate: workflowByDate[date] ? workflowByDate : { ...workflowByDate, [date]: freshWorkflow(state) },
  }
}
