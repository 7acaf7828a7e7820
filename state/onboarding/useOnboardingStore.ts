/*
 * Holds a user's onboarding record in memory and persists it under the user's storage. A stored
 * record passes through `migrate` if its version differs, then through `merge`, and finally
 * `foldInLegacyKeys` adds flags left under old keys. In the other direction, a change made by a
 * method goes through `partialize` before it is written. Both directions use
 * `readOnboardingRecord`, so memory and storage agree on shape and defaults. Changes to doors,
 * steps and the end of a journey share `amendOpenJourney`, which refuses them once the journey has
 * an outcome.
 */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { deviceStore } from '#app/platform/browserStores.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { readStoredJson, removeStoredJson } from '#state/persistence/storedJson.ts'
import { registerUserStore, userStoreOptions } from '#state/persistence/userStores.ts'
import {
  isJourneyOpen,
  normalizeOnboardingJourney,
  readOnboardingRecord,
  readTasks,
  toTime,
  type JourneyAction,
  type JourneyDoor,
  type JourneyOutcome,
  type JourneyStep,
  type OnboardingJourney,
  type OnboardingRecord,
  type OnboardingVariant,
} from './onboardingRecord.ts'

/** Earlier versions kept each flag under a key of its own, some for the user and some for the whole browser. */
const LEGACY_USER_KEYS = {
  completed: 'onboarding-completed',
  stepsCompleted: 'onboarding-steps-completed',
  tasks: 'first-run-tasks',
  dismissed: 'first-run-dismissed',
  neverShow: 'first-run-never-show',
  celebrated: 'first-run-success-celebrated',
}
/**
 * These are full key names, read as raw text from the device store, whereas the user keys above go
 * through `readStoredJson`.
 */
const LEGACY_PAGE_KEYS = [
  'ks_ui___anon__:onboarding-completed',
  'ks_ui___web__:onboarding-completed',
  'onboarding-completed',
]

/**
 * The inherited fields are what gets stored. The methods are left out by `partialize`.
 */
interface OnboardingState extends OnboardingRecord {
  setCompleted: (isCompleted: boolean) => void
  /** Only the first assignment counts. */
  assignCohort: (variant: OnboardingVariant, timeMs: number) => void
  openJourney: (timeMs: number) => void
  chooseDoor: (door: JourneyDoor, timeMs: number) => void
  completeJourneyStep: (step: JourneyStep, timeMs: number) => void
  /**
   * A skipped step also counts as passed: its time goes into both `steps` and `skipped`.
   */
  skipJourneyStep: (step: JourneyStep, timeMs: number) => void
  /** Unlike doors and steps, an action is also recorded after the journey has ended. */
  recordJourneyAction: (action: JourneyAction, timeMs: number) => void
  endJourney: (outcome: JourneyOutcome, timeMs: number) => void
  setFirstRunTasks: (tasks: Record<string, boolean>) => void
  patchFirstRunTask: (id: string, isDone?: boolean) => void
  setFirstRunDismissed: (isDismissed: boolean) => void
  /** Switching it on also dismisses the list. */
  setFirstRunNeverShow: (isSilenced: boolean) => void
  setFirstRunSuccessCelebrated: (isCelebrated: boolean) => void
  /**
   * Clears the task list and its three flags, but leaves `completed`, the variant and the journey.
   */
  resetFirstRun: () => void
  reset: () => void
}

/**
 * Reading an empty record gives the same defaults that a damaged one falls back to. The object is
 * shared by the initial state and `reset`, so the methods replace its nested objects and do not
 * modify them.
 */
const DEFAULTS = readOnboardingRecord({})

/** How far a user has come with their first steps. It follows the account. */
export const useOnboardingStore = create<OnboardingState>()(
  persist(
    (set, get) => {
      // Applies a change only while a journey exists and has no outcome. `change` may return false
      // to say that there is nothing to do, and then no `set` follows, which would also write to
      // storage.
      function amendOpenJourney(change: (journey: OnboardingJourney) => Partial<OnboardingJourney> | false): void {
        const { journey } = get()
        const changes = isJourneyOpen(journey) && change(journey)
        if (changes) set({ journey: { ...journey, ...changes } })
      }
      return {
        ...DEFAULTS,
        setCompleted: (completed) => set({ completed }),
        assignCohort(variant, timeMs) {
          if (!get().variant) set({ variant, startedAt: toTime(timeMs) })
        },
        // Replaces the present journey, open or ended, and keeps only its count of runs. A time
        // that is not above 0 leaves `journey` null, because the normalizer takes such a journey
        // as not opened.
        openJourney: (openedAt) =>
          set({ journey: normalizeOnboardingJourney({ openedAt, runs: (get().journey?.runs ?? 0) + 1 }) }),
        chooseDoor: (door, timeMs) => amendOpenJourney(() => ({ door, doorAt: toTime(timeMs) })),
        // The first time stays: with `pick` at 2, a later call with 5 returns false and changes
        // nothing.
        completeJourneyStep: (step, timeMs) =>
          amendOpenJourney(({ steps }) => !steps[step] && { steps: { ...steps, [step]: toTime(timeMs) } }),
        skipJourneyStep(step, timeMs) {
          const entry = { [step]: toTime(timeMs) }
          amendOpenJourney(
            ({ steps, skipped }) =>
              !steps[step] && { steps: { ...steps, ...entry }, skipped: { ...skipped, ...entry } },
          )
        },
        // This goes past `amendOpenJourney` on purpose, since that would refuse an ended journey.
        // The first time of an action is kept.
        recordJourneyAction(action, timeMs) {
          const { journey } = get()
          if (!journey || journey.actions[action]) return
          set({ journey: { ...journey, actions: { ...journey.actions, [action]: toTime(timeMs) } } })
        },
        endJourney: (outcome, timeMs) => amendOpenJourney(() => ({ outcome, endedAt: toTime(timeMs) })),
        setFirstRunTasks: (tasks) => set({ firstRunTasks: { ...tasks } }),
        // A missing id counts as false, so unticking an unknown task, or ticking one twice, causes
        // no write.
        patchFirstRunTask(id, isDone = true) {
          const { firstRunTasks } = get()
          if ((firstRunTasks[id] ?? false) !== isDone) set({ firstRunTasks: { ...firstRunTasks, [id]: isDone } })
        },
        setFirstRunDismissed: (firstRunDismissed) => set({ firstRunDismissed }),
        // Switching it off does not bring the list back: a dismissal made by switching it on
        // remains true.
        setFirstRunNeverShow: (firstRunNeverShow) =>
          set({ firstRunNeverShow, firstRunDismissed: firstRunNeverShow || get().firstRunDismissed }),
        setFirstRunSuccessCelebrated: (firstRunSuccessCelebrated) => set({ firstRunSuccessCelebrated }),
        resetFirstRun: () =>
          set({
            firstRunTasks: {},
            firstRunDismissed: false,
            firstRunNeverShow: false,
            firstRunSuccessCelebrated: false,
          }),
        // The old keys must go too, or the next read from storage would fold their flags into the
        // fresh record. `set` merges, so the methods stay in place.
        reset() {
          set(DEFAULTS)
          removeLegacyKeys()
        },
      }
    },
    {
      ...userStoreOptions<OnboardingRecord>('onboarding-storage'),
      version: 2,
      partialize: (state) => readOnboardingRecord(state),
      // From a record before version 2 only `completed` is kept, and the rest takes its defaults.
      migrate: (stored, version) =>
        readOnboardingRecord(version < 2 ? { completed: fieldsOf(stored)['completed'] } : stored),
      // Ticks are united, and for an id on both sides the stored value wins. With `a` ticked here
      // and only `b` stored, the result has both. The other fields come from the stored record.
      merge(stored, state) {
        const record = readOnboardingRecord(stored)
        // When two tabs tick at once, the later record lacks the earlier tick. The tab that made it stores it again.
        const firstRunTasks = { ...state.firstRunTasks, ...record.firstRunTasks }
        // An empty change is enough, because the persisting `setState` writes the whole record
        // whatever it is given. It waits for a microtask so that the merged state is in place
        // before it is written.
        if (!isSameStoredValue(firstRunTasks, record.firstRunTasks))
          queueMicrotask(() => useOnboardingStore.setState({}))
        return { ...state, ...record, firstRunTasks }
      },
      // `state` is undefined when reading failed, and then the old keys are left alone.
      onRehydrateStorage: () => (state) => state && foldInLegacyKeys(state),
    },
  ),
)

registerUserStore(useOnboardingStore)

/**
 * Old flags can switch something on but not off, since each is joined with "or". Old tasks count
 * only when the record has none, so they cannot mix with newer ticks.
 */
function foldInLegacyKeys(state: OnboardingState): void {
  const isSet = (name: keyof typeof LEGACY_USER_KEYS) => readStoredJson(LEGACY_USER_KEYS[name]) === true
  // The text may be `true` with or without quotes, so both forms are accepted.
  const isSetInPage = LEGACY_PAGE_KEYS.some((key) => /^"?true"?$/.test(deviceStore.get(key) ?? ''))
  const record = readOnboardingRecord(state)
  const hasTasks = Object.keys(record.firstRunTasks).length > 0
  const folded = {
    ...record,
    completed: record.completed || isSet('completed') || isSet('stepsCompleted') || isSetInPage,
    firstRunTasks: hasTasks ? record.firstRunTasks : readTasks(readStoredJson(LEGACY_USER_KEYS.tasks)),
    firstRunDismissed: record.firstRunDismissed || isSet('dismissed') || isSet('neverShow'),
    firstRunNeverShow: record.firstRunNeverShow || isSet('neverShow'),
    firstRunSuccessCelebrated: record.firstRunSuccessCelebrated || isSet('celebrated'),
  }
  // With nothing to add, no write follows. Otherwise the store takes the flags before their old
  // keys are removed.
  if (isSameStoredValue(folded, record)) return
  useOnboardingStore.setState(folded)
  removeLegacyKeys()
}

function removeLegacyKeys(): void {
  for (const key of Object.values(LEGACY_USER_KEYS)) removeStoredJson(key)
  for (const key of LEGACY_PAGE_KEYS) deviceStore.remove(key)
}
