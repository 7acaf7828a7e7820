/*
 * Runs `uploadApi` against the service that `useRealService` provides, from pages opened for an
 * account. The tests cover an outdated token, a change of account while an answer is on its way,
 * and the error each kind of failure ends in. Moving the service's clock outdates the token, and
 * holding or replacing a route's answer sets the timing or the fault.
 */
import { expect, test } from 'vitest'
import { MAX_IMAGE_BYTES } from '#packages/core/wire/operationsRoutes.ts'
import { login } from '#services/auth/actions/accountActions.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { PAST_TOKEN_EXPIRY_MS, useRealService } from '#services/auth/session.testing.ts'
import { noAnswer, refusal, success } from '#services/page.testing.ts'
import { uploadApi } from './uploadApi.ts'

const world = useRealService()
const PNG = new Blob([Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a), new Uint8Array(32)])

test('a picture is uploaded although the token is outdated, and is the account’s from then on', async () => {
  const page = await world.openPage('browser', await world.service.register())
  world.service.skipTime(PAST_TOKEN_EXPIRY_MS)
  const address = await uploadApi.uploadAvatar(PNG)
  expect(await uploadApi.uploadImage(PNG)).toEqual({ url: expect.any(String), objectKey: expect.any(String) })
  // `uploadAvatar` leaves the store alone, so the address found after this load shows that the
  // service has kept it.
  await page.load()
  expect(useAuthStore.getState().user?.avatar).toBe(address)
})

test('a 401 that arrives after a change of account does not send the picture again', async () => {
  const page = await world.openPage('browser', world.ada)
  world.service.skipTime(PAST_TOKEN_EXPIRY_MS)
  const answer = page.holdAnswer('upload/avatar')
  // Catching at once turns the failure into a plain value, so a rejection cannot go unhandled
  // while the test awaits the login.
  const outcome = uploadApi.uploadAvatar(PNG).catch((failure: unknown) => failure)
  await answer.reached
  // The upload noted its session before it posted. This login changes the session while the 401 is
  // held, so neither a refresh nor a second post may follow.
  await login(world.bob.username, world.bob.password)
  answer.release()
  expect(await outcome).toMatchObject({ status: 401 })
  expect(page.routes.filter((route) => route === 'upload/avatar')).toHaveLength(1)
})

// Rows without `localized` end in errors other than `UploadError`, so name and flag are compared
// only where it is given. The padding in the second row brings the file to exactly
// `MAX_IMAGE_BYTES + 1`, one byte over the limit.
test.each([
  { file: new Blob(['<svg/>']), message: 'Choose a JPEG', localized: true },
  { file: new Blob([PNG, new Uint8Array(MAX_IMAGE_BYTES + 1 - PNG.size)]), message: 'too large', localized: true },
  { answer: () => refusal(413, 'UPLOAD_QUOTA_EXCEEDED'), message: 'upload limit', localized: true },
  { answer: () => Response.json({ error: 'Disk full' }, { status: 500 }), message: 'Disk full', localized: false },
  { answer: () => success({}), message: 'did not return its address' },
  { answer: () => new Response('<html>'), message: 'could not be read' },
  { answer: noAnswer, message: 'Could not connect' },
])('an upload fails with "$message"', async ({ file = PNG, answer, message, localized }) => {
  const page = await world.openPage('browser', world.ada)
  if (answer) page.answer('upload/image', answer)
  await expect(uploadApi.uploadImage(file)).rejects.toMatchObject({
    message: expect.stringContaining(message),
    ...(localized !== undefined && { name: 'UploadError', localized }),
  })
})
