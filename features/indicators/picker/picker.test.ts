/*
 * Tests the logic behind the pickers: search ranking, sections, the place of the hover card,
 * script folders, community stars and the notice for an indicator that cannot be seen. The first
 * four work on plain values, and the last two run against an opened test workspace with the toast
 * calls replaced by spies. Each test that checks texts or names sets its language first, because
 * labels are made in the language of the moment.
 */
import { expect, test, vi } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { notify, queuedToast } from '#app/kit/toast/notify.ts'
import { toSearchText } from '#packages/core/records/toSearchText.ts'
import type { StrategyCatalogItem } from '#scripts/library/catalog/catalogItems.ts'
import type { ScriptFolder } from '#scripts/library/store/ScriptState.ts'
import { useCommunityStore } from '#scripts/community/CommunityStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { loadPinyinConverter } from './indicatorSearch.ts'
import { buildIndicatorSections, listBuiltinItems, rankItems, type PickerCategory } from './indicatorSections.ts'
import { placeIndicatorTooltip } from './IndicatorTooltip.tsx'
import { groupScriptsByFolder, toggleScriptStar } from './scripts/pickerScripts.ts'
import { toggleIndicator } from './usePickerItems.ts'

// Only the first result counts, since that is what Enter takes. The cases cover case, a leading
// space, full-width letters, words of the full name, and Latin initials or apostrophes typed for
// Chinese names.
test.each([
  ['en', 'boll', 'BOLL'],
  ['en', ' MA', 'MA'],
  ['en', 'ｒｓｉ', 'RSI'],
  ['en', 'vol', 'VOL'],
  ['en', 'market beta', 'BETA'],
  ['ja', 'ボリンジャーバンド', 'BOLL'],
  ['zh-CN', '布林', 'BOLL'],
  ['zh-CN', 'bld', 'BOLL'],
  ['zh-CN', "b'l'd", 'BOLL'],
  ['zh-CN', 'cjl', 'VOL'],
  ['zh-CN', 'sqjz', 'NINE_TURN'],
] as const)('in %s, "%s" and Enter choose %s', async (locale, text, type) => {
  // Both have to finish before the items are listed: the labels depend on the language, and the
  // zh-CN cases in Latin letters need the converter.
  await Promise.all([speak(locale), loadPinyinConverter()])
  expect(rankItems(listBuiltinItems(), toSearchText(text))[0]?.type).toBe(type)
})

// Under 'all' the enabled items move to the pinned section in list order: SMC from the managed
// tools, MA from trend, RSI from momentum. That empties trend and momentum, which then drop out.
// Under 'trend' nothing is pinned, so MA stays in its group. The last case is empty because the
// category filters SMC out before the search ranks anything.
test.each<{ category: PickerCategory; query?: string; sections: string }>([
  { category: 'all', sections: 'active: SMC MA RSI; managed: CHANLUN; volatility: BOLL' },
  { category: 'trend', sections: 'trend: MA' },
  { category: 'favorites', sections: 'volatility: BOLL' },
  { category: 'managed', sections: 'managed: CHANLUN SMC' },
  { category: 'all', query: 'smc', sections: 'search: SMC' },
  { category: 'trend', query: 'smc', sections: '' },
])('the list for $category and $query', async ({ category, query = '', sections }) => {
  await speak('en')
  const built = buildIndicatorSections({
    query,
    category,
    managedItems: ['CHANLUN', 'SMC'].map((type) => ({ type, label: type, hasSettings: true })),
    builtinItems: listBuiltinItems().filter(({ type }) => ['RSI', 'MA', 'BOLL'].includes(type)),
    favorites: ['builtinIndicator:BOLL'],
    enabledTypes: new Set(['RSI', 'SMC', 'MA']),
  })
  expect(built.map(({ id, items }) => `${id}: ${items.map(({ type }) => type).join(' ')}`).join('; ')).toBe(sections)
})

// The first card stands 8 to the right of its row (900 to 908) and is moved up from 790 to fit the
// height of 800. The second has no room on the right and goes to the left. The third has room on
// neither side, so it follows the pointer, 12 below its y of 50.
test.each([
  { row: { left: 300, right: 900, top: 790 }, place: { left: 908, top: 668 } },
  { row: { left: 600, right: 1200, top: 100 }, place: { left: 312, top: 100 } },
  { row: { left: 100, right: 1300, top: 100 }, place: { left: 1108, top: 62 } },
])('the card of the row $row stays in the window', ({ row, place }) => {
  expect(placeIndicatorTooltip({ x: 1250, y: 50 }, row, { width: 1400, height: 800 })).toEqual(place)
})

test('scripts stand folder by folder, and those without one come last', async () => {
  await speak('en')
  const folders = Object.entries({ b: 'Breakouts', a: 'Averages', c: 'Empty' }).map(([id, name]) => ({ id, name }))
  // The index becomes the id, so scripts 1 and 3 are in folder a, 2 is in b, and 0 and 4 have
  // none. Groups keep the order of the folders, not of the alphabet, and the empty folder c is
  // left out.
  const scripts = ['', 'a', 'b', 'a', ''].map((folderId, index) => ({ id: String(index), folderId }))
  const groups = groupScriptsByFolder(scripts as StrategyCatalogItem[], folders as ScriptFolder[], t)
  expect(groups.map(({ name, items }) => `${name}: ${items.map(({ id }) => id).join(' ')}`)).toEqual([
    'Breakouts: 2',
    'Averages: 1 3',
    'Ungrouped: 0 4',
  ])
})

test('a star that the community refuses goes again, and one that it takes stays', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  adoptCredentials('bob', 'token')
  const error = vi.spyOn(notify, 'error').mockReturnValue('')
  const script = { id: 'community:a', source: 'community' } as StrategyCatalogItem
  // One answer for each press: null refuses the first star, true accepts the second.
  const answers = [null, true]
  useCommunityStore.setState({ toggleFavorite: async () => answers.shift()! })
  const starred: number[] = []
  for (let press = 0; press < 2; press++) {
    const answer = toggleScriptStar(script)
    // Counted before the answer is awaited, to show that the star appears at once. The first press
    // gives 1 and falls back to 0 after the refusal, the second gives 1 and stays at 1.
    starred.push(workspace().favoriteIndicators.length)
    await answer
    starred.push(workspace().favoriteIndicators.length)
  }
  expect(starred).toEqual([1, 0, 1, 1])
  expect(error).toHaveBeenCalledTimes(1)
  error.mockRestore()
})

test('an indicator that is switched on where it cannot be seen says so, and once it is off it says nothing', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  const info = vi.spyOn(queuedToast, 'info').mockReturnValue('')
  workspace().setTimeframe('intraday')
  // BOLL goes on and off again, then RSI goes on. Only the first press may leave a message.
  for (const type of ['BOLL', 'BOLL', 'RSI']) toggleIndicator(type)
  expect(info.mock.calls.map(([text]) => text)).toEqual(['Bollinger Bands · Not shown in the intraday view'])
  info.mockRestore()
})
