/*
 * Checks the English board names that the data service yields.
 */
import { expect, test } from 'vitest'
import { connectDataService, within } from '#market-data/dataService.testing.ts'
import { fetchEnglishBoardNames } from './boardNames.ts'

test('each industry and concept of the mainland has an English name', async () => {
  connectDataService()
  const names = await within(5000, fetchEnglishBoardNames())
  expect(names.get('半导体')).toBe('Semiconductors')
  // A board without an English name keeps its Chinese one, so a value in Han script reveals the
  // gap.
  expect([...names.values()].filter((name) => /\p{Script=Han}/u.test(name))).toEqual([])
})
