/*
 * Runs `Documents` over a real in-memory `Database`, so its SQL is tested too. The stores of a
 * test share one database and differ only in their owner. The clock is passed in, which makes the
 * expected revisions exact. The last test compares the running sum for the budget with one that is
 * counted afresh.
 */
import { expect, onTestFinished, test } from 'vitest'
import { Database } from './Database.ts'
import { Documents } from './Documents.ts'

function openDocuments(now = () => 1000) {
  const database = new Database(':memory:')
  onTestFinished(() => database.dispose())
  return { database, ann: new Documents(database, 'ann', now), bob: new Documents(database, 'bob', now) }
}

test('an owner reaches only their own documents', () => {
  const { ann, bob } = openDocuments()
  // Only a key must be free of NUL. In a body, `JSON.stringify` writes it as an escape, so the
  // text comes back whole.
  ann.put('note', 'a', { text: 'a\0😀' })
  bob.put('note', 'b', 1)
  bob.keepNewest('note', 0)
  expect({ read: bob.get('note', 'a'), removed: bob.remove('note', 'a'), listed: bob.list('note') }).toEqual({
    read: undefined,
    removed: false,
    listed: [],
  })
  expect(ann.list('note')).toEqual([{ key: 'a', rev: 1000, at: 1000, body: { text: 'a\0😀' } }])
})

test('a revision rises through a removal and a clock that is set back', () => {
  let nowMs = 1000
  const { ann } = openDocuments(() => nowMs)
  const revisions = [ann.put('note', 'a', 1).rev, ann.put('note', 'a', 2).rev]
  nowMs = 500
  // At 500 the removal takes max(500, 1001 + 1) = 1002. Its row stays, so the next write takes
  // max(500, 1002 + 1) = 1003.
  ann.remove('note', 'a')
  expect(ann.get('note', 'a')).toBeUndefined()
  expect([...revisions, ann.put('note', 'a', 3).rev]).toEqual([1000, 1001, 1003])
})

test('a transaction that throws or waits leaves nothing behind', () => {
  const { database, ann } = openDocuments()
  expect(() => database.transaction(() => [ann.put('note', 'a', 1), ann.put('note', '\0', 2)])).toThrow('NUL')
  // The put has already run when the promise is returned, so the refusal has to roll it back.
  expect(() => database.transaction(() => Promise.resolve(ann.put('note', 'a', 1)))).toThrow('cannot wait')
  expect(ann.list('note')).toEqual([])
})

test('the sum for the budget is what the documents add up to, however they were written', () => {
  const { database, ann } = openDocuments()
  const sum = () => {
    // Even an empty write makes `countedBytes` create the row that is read next.
    ann.withinBudget(() => undefined)
    return database.get<{ bytes: number }>('SELECT bytes FROM countedBytes')!.bytes
  }
  const long = 'é'.repeat(3000)
  ann.put('note', 'before', long)
  // The key's 6 bytes and the body's 6002, quotes included, make 6008, which rounds up to 6144.
  const bytes = [sum()]
  ann.put('note', 'a', long)
  ann.put('note', 'a', 'short')
  ann.put('drawings', 'has a bound of its own', long)
  for (const key of ['b', 'c', 'd']) ann.put('version', key, long)
  ann.remove('version', 'd')
  ann.put('version', 'd', 1)
  ann.remove('note', 'before')
  ann.keepNewest('version', 2)
  ann.erase('version', 'c')
  // Left are 1024 for `a`, 128 for the mark of `before` and 1024 for `d`. Since `d` kept its row
  // through the removal, it still counts as the newest, and `keepNewest` drops `b`.
  bytes.push(sum())
  database.run('DELETE FROM countedBytes')
  bytes.push(sum())
  expect(bytes).toEqual([6144, 2176, 2176])
})
