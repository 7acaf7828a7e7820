import { expect, test } from 'vitest'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { loadLocalScreenResults, saveLocalScreenResults, type LocalScreenRecord } from './localScreenRecords.ts'

const recordOf = (id: string, createdAt: number): LocalScreenRecord => {
  return { id, createdAt, spec: {}, specHash: '0123456789abcdef', tradeDate: '2026-03-06', afterTurnId: null }
}

test('two tabs keep what each has found in one conversation', async () => {
  persistenceManager.setNamespace('ada')
  const [here, there] = [recordOf('here', 1), recordOf('there', 2)]
  await Promise.all([saveLocalScreenResults('talk', [here]), saveLocalScreenResults('talk', [there])])
  expect(await loadLocalScreenResults('talk')).toEqual([here, there])
  const edited = { ...here, edited: true }
  await saveLocalScreenResults('talk', [edited], [here])
  await saveLocalScreenResults('talk', [], [there])
  expect(await loadLocalScreenResults('talk')).toEqual([edited])
})
