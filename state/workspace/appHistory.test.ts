/*
 * Checks the limit, the pausing and the rollback of the undo history, whose steps live in one
 * module-level store.
 */
import { expect, test } from 'vitest'
import { composeUndoCommands, pushAppHistoryAction, redoAppHistory, undoAppHistory } from './appHistory.ts'

const step = (label: string) => ({ label, undo() {}, redo() {} })

test('the newest hundred steps are kept, and a new one ends what could be redone', () => {
  for (let count = 1; count <= 101; count++) pushAppHistoryAction(step(`${count}`))
  const labels = Array.from({ length: 101 }, () => undoAppHistory()?.label)
  // Step 1 fell out at the limit, so the hundredth undo returns '2' and the next finds nothing.
  expect(labels.slice(-2)).toEqual(['2', undefined])
  pushAppHistoryAction(step('new'))
  expect(redoAppHistory()).toBeUndefined()
})

test('an undo records nothing, whatever it calls', () => {
  pushAppHistoryAction({ ...step('outer'), undo: () => pushAppHistoryAction(step('inner')) })
  undoAppHistory()
  // This needs a history that was empty before 'outer', or an older step would be undone here.
  expect([undoAppHistory(), redoAppHistory()?.label]).toEqual([undefined, 'outer'])
})

test('a composite step that fails half-way puts back what it had undone', () => {
  const calls: string[] = []
  const logged = (label: string) => ({
    label,
    undo: () => void calls.push(`undo ${label}`),
    redo: () => void calls.push(`redo ${label}`),
  })
  const failing = { ...step('a'), undo: () => JSON.parse('{') }
  expect(composeUndoCommands('all', [failing, null, logged('b'), logged('c')]).undo).toThrow(SyntaxError)
  // Undo starts at the end and fails at a, so b, the last one undone, is redone first.
  expect(calls).toEqual(['undo c', 'undo b', 'redo b', 'redo c'])
})
