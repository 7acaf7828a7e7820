/*
 * Checks that a waiting question is declined once another account signs in, while a notice stays
 * open to be answered.
 */
import { expect, test } from 'vitest'
import { adoptCredentials, announceAuthIdentityChange } from '#services/auth/credentials.ts'
import { answerConfirmation, confirmDialog, useConfirmStore } from './confirmDialog.ts'

const signIn = (userId: string) => {
  adoptCredentials(userId, 'token')
  announceAuthIdentityChange('login')
}

test('what one account was asked, the next one cannot confirm', async () => {
  signIn('ann')
  const notice = confirmDialog({ message: 'Signed in on another device', cancelText: '' })
  const question = confirmDialog({ message: 'Delete the group?' })
  // The same user signing in again leaves the id unchanged, so neither entry is withdrawn.
  signIn('ann')
  expect(useConfirmStore.getState().questions).toHaveLength(2)

  signIn('bob')
  expect(await question).toBe(false)
  expect(useConfirmStore.getState().questions).toMatchObject([{ options: { cancelText: '' } }])
  answerConfirmation(true)
  expect(await notice).toBe(true)
})
