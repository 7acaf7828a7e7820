/*
 * Checks what the onboarding store makes of stored records and of calls to its methods. Records
 * enter through `load`, which takes them along the real path of `migrate`, `merge` and the
 * takeover of old keys. The other tests call the methods directly, with small numbers as times so
 * that the kept one can be recognised.
 */
import { expect, test } from 'vitest'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { useOnboardingStore } from './useOnboardingStore.ts'

const store = useOnboardingStore.getState

/** Reads a record as if the user's storage held it. */
async function load(state: unknown, version = 2): Promise<void> {
  const { storage } = useOnboardingStore.persist.getOptions()
  // While the given record is read, writes go nowhere. The real storage is put back afterwards.
  useOnboardingStore.persist.setOptions({
    storage: { getItem: () => ({ state: state as never, version }), setItem() {}, removeItem() {} },
  })
  await useOnboardingStore.persist.rehydrate()
  useOnboardingStore.persist.setOptions({ storage })
}

// For version 1, `migrate` passes on `completed` alone, and its 1 becomes true. In the last row
// the unknown door also costs `doorAt` its 6, and 0.5 is no whole number, so `runs` becomes 1.
test.each([
  {
    name: 'version 1 keeps only "completed"',
    stored: { completed: 1, firstRunTasks: { a: true }, variant: 'guided' },
    version: 1,
    read: { completed: true, firstRunTasks: {}, variant: null },
  },
  {
    name: 'a broken record gives the defaults',
    stored: { firstRunTasks: [1], startedAt: -1, variant: 'x', journey: { openedAt: 0 } },
    read: { firstRunTasks: {}, startedAt: 0, variant: null, journey: null },
  },
  {
    name: 'a journey loses what is unknown',
    stored: { journey: { openedAt: 5, door: 'expert', doorAt: 6, steps: { pick: 7, fly: 8 }, runs: 0.5 } },
    read: { journey: expect.objectContaining({ door: null, doorAt: 0, steps: { pick: 7 }, runs: 1 }) },
  },
])('$name', async ({ stored, version, read }) => {
  await load(stored, version)
  expect(store()).toEqual(expect.objectContaining(read))
})

test("another tab's record adds its ticks to this tab's", async () => {
  store().patchFirstRunTask('pick-stock')
  // This record lacks `pick-stock`, which survives because `merge` starts from the ticks in
  // memory.
  await load({ firstRunTasks: { 'add-indicator': true } })
  expect(store().firstRunTasks).toEqual({ 'pick-stock': true, 'add-indicator': true })
})

test('whoever wants no first steps any more is not offered the list again either', () => {
  store().setFirstRunNeverShow(true)
  expect(store()).toMatchObject({ firstRunNeverShow: true, firstRunDismissed: true })
})

test('the flags of earlier versions are taken over once', async () => {
  localStorage.setItem('ks_ui___web__:onboarding-completed', 'true')
  // This one flag accounts for both `firstRunNeverShow` and `firstRunDismissed` below.
  writeStoredJson('first-run-never-show', true)
  await load({})
  expect(store()).toMatchObject({ completed: true, firstRunNeverShow: true, firstRunDismissed: true })
  expect([localStorage.getItem('ks_ui___web__:onboarding-completed'), readStoredJson('first-run-never-show')]).toEqual([
    null,
    undefined,
  ])
})

test('a journey keeps the first time of each step, and takes only actions once it has ended', () => {
  store().openJourney(1)
  store().completeJourneyStep('pick', 2)
  // `pick` already has its time 2, so this changes neither map, whereas skipping `read` fills
  // both.
  store().skipJourneyStep('pick', 3)
  store().skipJourneyStep('read', 4)
  store().endJourney('done', 5)
  store().completeJourneyStep('draw', 6)
  store().recordJourneyAction('map', 7)
  expect(store().journey).toEqual(
    expect.objectContaining({ steps: { pick: 2, read: 4 }, skipped: { read: 4 }, actions: { map: 7 }, endedAt: 5 }),
  )
  // The new journey takes over just the count: 1 + 1 = 2.
  store().openJourney(8)
  expect(store().journey).toMatchObject({ outcome: null, runs: 2 })
})
