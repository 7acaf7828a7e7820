/*
 * Checks, with a request that carries no token, that `Accept-Language` picks the language of the
 * error message, and that French, which has no texts, gets English.
 */
import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

test.each([
  ['ja', '先にログインしてください'],
  ['zh-TW', '請先登入'],
  ['fr', 'Sign in first'],
])('a client that asks for %s is told "%s"', async (language, message) => {
  const reply = await (
    await startTestServices()
  ).ask(OPERATIONS_ROUTES.me, { headers: { 'Accept-Language': language } })
  expect(await reply.json()).toMatchObject({ error: { message } })
})
