/*
 * Checks through the profile route who may hold a board name and which values are refused. The
 * file shares one set of services, and the steps build on each other, since a name has to be taken
 * before it can be given up.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestServices } from '#local-services/services.testing.ts'
import type { DrillProfile } from '#packages/core/training/drillProfile.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const PROFILE = `${ROUTES.drills}/me/profile`

let services: TestServices
beforeAll(async () => void (services = await TestServices.open()))
afterAll(() => services.close())

test('a name belongs to one user, whatever its case, until they take another', async () => {
  const [ada, bob] = [await services.register(), await services.register()]
  const put = (token: string, body: object) => ({ token, body, method: 'PUT' }) as const
  const named = await services.call<DrillProfile>(PROFILE, put(ada.token, { boardName: ' Chart_Ada ' }))
  // The spaces around the name are gone, and `joinBoard` and `publicId` are filled in without
  // having been sent.
  expect(named).toMatchObject({ boardName: 'Chart_Ada', joinBoard: true, publicId: expect.any(String) })
  expect(await services.outcome(PROFILE, put(bob.token, { boardName: 'chart_ada' }))).toBe('409 drill_name_taken')
  expect(await services.outcome(PROFILE, put(bob.token, { boardName: 'admin' }))).toBe('400 drill_name_invalid')
  expect(await services.outcome(PROFILE, put(bob.token, { bio: 'wechat ada_2020' }))).toBe('400 drill_bio_invalid')

  await services.call(PROFILE, put(ada.token, { boardName: 'Ada', showSymbols: false }))
  // Works because ada has just taken another name; the same request was refused above.
  await services.call(PROFILE, put(bob.token, { boardName: 'chart_ada' }))
  // Comparing with the first reply shows that fields left out of a change stay as they were.
  expect(await services.call(PROFILE, { token: ada.token })).toEqual({ ...named, boardName: 'Ada', showSymbols: false })
})
