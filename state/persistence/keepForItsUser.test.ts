/*
 * Checks, by switching the namespace back and forth over one shared variable, who gets to see an
 * unfinished draft.
 */
import { expect, test } from 'vitest'
import { keepForItsUser } from './keepForItsUser.ts'
import { persistenceManager } from './PersistenceManager.ts'
import { muteLog, TestDevice } from './storage.testing.ts'

test('a half-written text waits for its own user, and a visitor who signs in goes on writing', () => {
  muteLog()
  persistenceManager.open(new TestDevice().openTab())
  let text: string | null = null
  keepForItsUser<string>({ read: () => text, show: (draft) => (text = draft) })
  // The comma reads `text` only after the switch, so the draft must be swapped synchronously
  // within `setNamespace`.
  const shownTo = (user: string) => (persistenceManager.setNamespace(user), text)
  const visitor = persistenceManager.anonymousNamespace

  shownTo('ann')
  text = 'by Ann'
  expect([visitor, 'bob', visitor, 'ann'].map(shownTo)).toEqual([null, null, null, 'by Ann'])
  shownTo(visitor)
  text = 'by a visitor'
  // Carl has nothing waiting, so he takes over the visitor's text; on switching back it is set
  // aside as his, and the visitor gets null.
  expect(['carl', visitor].map(shownTo)).toEqual(['by a visitor', null])
})
