/*
 * Checks the schema upgrade from outside, by what it returns and what it commits. The table of
 * cases runs whole snapshots through the real steps up to version 12, so an expected result shows
 * the joint effect of several steps. The other tests use a recording port and a table with a gap,
 * to pin the order of the writes and the refusal to skip a version.
 */
import { expect, test } from 'vitest'
import type { Snapshot } from './schemaSteps.ts'
import { commitSchemaUpgrade, runSchemaMigrations } from './schemaUpgrade.ts'

/**
 * Each switch is the opposite of what step 4 sets, so that step resets all five.
 */
const OLD_CHANLUN = {
  showLegend: true,
  showUnsureBadges: true,
  simplifyDisplay: false,
  showBiZhongShus: true,
  showXianDuans: false,
}

// `from` is the stored version. Both undefined and the string '12' are read as version 0, so those
// cases run through all the steps.
test.each<{ name: string; from: unknown; stored: Snapshot; upgraded: Snapshot }>([
  {
    name: 'entries without a code leave the watchlist, but a code that two markets share stays twice',
    from: undefined,
    stored: { watchlist: [null, { code: ' ' }, { code: '000001', market: 'SH' }, { code: '000001', market: 'SZ' }] },
    upgraded: {
      watchlist: [
        { code: '000001', market: 'SH' },
        { code: '000001', market: 'SZ' },
      ],
    },
  },
  {
    name: 'scripts of the retired language become Pine',
    from: '12',
    stored: {
      scripts: [{}, null, { language: 'other' }],
      strategyLibrary: [{ language: 'revuved' }],
      currentLanguage: 'revuved',
    },
    upgraded: {
      scripts: [{ language: 'pine' }, null, { language: 'other' }],
      strategyLibrary: [{ language: 'pine' }],
      currentLanguage: 'pine',
    },
  },
  {
    name: 'vendor codes are converted, and the last of two equal entries takes the first place',
    from: 6,
    stored: {
      watchlist: [{ code: 'RB9999.SHF' }, { code: 'AAPL' }, { code: 'KQ.m@SHFE.rb' }],
      watchlistGroupAssign: { 'KQ.m@SHFE.rb': 'g1', AAPL: 'default', MSFT: ['g2', 'g2', 'default', ''] },
    },
    upgraded: {
      watchlist: [{ code: 'RB9999.SHF', displaySymbol: 'RB9999.SHF', tqsdkSymbol: 'KQ.m@SHFE.rb' }, { code: 'AAPL' }],
      watchlistGroupAssign: { 'RB9999.SHF': ['g1'], MSFT: ['g2'] },
    },
  },
  {
    name: 'untouched ChanLun switches follow every new default',
    from: 4,
    stored: { chanLunParams: OLD_CHANLUN },
    upgraded: {
      chanLunParams: {
        showLegend: false,
        showUnsureBadges: false,
        simplifyDisplay: true,
        showBiZhongShus: true,
        showXianDuans: true,
        showXdZhongShus: false,
        showMergedKlines: false,
        showLocalCoreZhongShus: false,
        colorPalette: 'ink',
      },
    },
  },
  {
    name: 'ChanLun switches that a user chose stay',
    from: 9,
    stored: { chanLunParams: { showFenxings: true, showBiZhongShus: false } },
    upgraded: { chanLunParams: { showFenxings: true, showBiZhongShus: false, showLocalCoreZhongShus: false } },
  },
])('$name', ({ from, stored, upgraded }) => {
  const before = structuredClone(stored)
  // The spread copies only the top level, so nested objects are still shared with `stored`. A step
  // that edited them without a deep copy would be caught by the comparison below.
  expect(runSchemaMigrations({ ...stored, _schemaVersion: from })).toEqual({ ...upgraded, _schemaVersion: 12 })
  expect(stored).toEqual(before)
})

test('only what changed is committed, and the version not before all of it', async () => {
  // From version 3, the language is renamed and the symbol dropped. uiZoom is touched by no step,
  // so it must not appear among the calls.
  const stored = { _schemaVersion: 3, currentSymbol: { code: 'AAPL' }, uiZoom: 120, currentLanguage: 'revuved' }
  const commit = async (failsAt?: string) => {
    const calls: string[] = []
    const call = async (text: string) => {
      // The refused call throws before it is recorded, so the list holds only what succeeded.
      if (text === failsAt) throw new Error('refused')
      calls.push(text)
    }
    const port = { write: (key: string) => call(`write ${key}`), remove: (key: string) => call(`remove ${key}`) }
    await commitSchemaUpgrade(stored, port).catch(() => calls.push('failed'))
    return calls
  }
  expect(await commit()).toEqual(['remove currentSymbol', 'write currentLanguage', 'write _schemaVersion'])
  // The removal has already gone through and isn't undone, but no version is written after the
  // failure.
  expect(await commit('write currentLanguage')).toEqual(['remove currentSymbol', 'failed'])
})

test('a gap among the steps is refused', () => {
  // Step 10 exists and runs, so the error must come from the missing step 11.
  expect(() => runSchemaMigrations({ _schemaVersion: 10 }, { 10: () => {} })).toThrow('v11 -> v12 is missing')
})
