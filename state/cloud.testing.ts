// A page with a real workspace and a real session, on a device whose storage outlasts it, against the real service.
import { onTestFinished } from 'vitest'
import type { TestAccount } from '#local-services/operations/client.testing.ts'
import type { TestServices } from '#local-services/services.testing.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { login, logout } from '#services/auth/actions/accountActions.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import type { SessionWorkspace } from '#services/auth/SessionHost.ts'
import { openTestPage, until } from '#services/page.testing.ts'
import { sessionWorkspace } from './lifecycle/sessionWorkspace.ts'
import { startWorkspace } from './lifecycle/startWorkspace.ts'
import { runPostLoginCloudPipeline } from './lifecycle/userStoreLifecycle.ts'
import { persistenceManager } from './persistence/PersistenceManager.ts'
import { TestDevice } from './persistence/storage.testing.ts'
import { workspace } from './workspace/workspace.testing.ts'

export type CloudPage = Awaited<ReturnType<typeof openCloudPage>>

/** Only one page runs at a time. `reload` starts it again, on the same device or on another. */
export async function openCloudPage(service: TestServices, account?: TestAccount) {
  const page = await openTestPage({ service })
  // The drawings come last, after the stores have been announced as ready.
  let pipeline: Promise<void> | undefined
  // This stands in for the session's own function of the same name in order to keep the promise,
  // which `settled` needs to wait for the drawings.
  const startPostLoginPipeline: SessionWorkspace['startPostLoginPipeline'] = (_userId, reached) => {
    pipeline = runPostLoginCloudPipeline(persistenceManager.captureNamespaceContext(), reached)
  }
  // The replacement must come last, because later sources win in `Object.assign`.
  Object.assign(page.host, sessionWorkspace, { startPostLoginPipeline })
  let device = new TestDevice()
  let stop: Release | undefined
  // `stop` is looked up when the test ends, so the workspace of the latest reload is the one
  // released.
  onTestFinished(() => stop?.())

  async function settled(): Promise<void> {
    // A guest has no cloud sync to wait for, so the third condition is met as soon as there is no
    // user.
    await until(() => {
      const { isStoreLoaded, isCloudSyncDone, watchlistLoading } = workspace()
      return isStoreLoaded && !watchlistLoading && (isCloudSyncDone || currentUserId() === null)
    })
    // The pipeline is read only after the stores are ready; for a guest who never signed in it is
    // undefined, and awaiting that does no harm.
    await pipeline
  }

  async function reload(nextDevice = device): Promise<void> {
    // Pending writes are flushed while the old device is still the open one. The user is likewise
    // read before the stop and then recorded on the next device.
    await persistenceManager.flushPendingWrites()
    const userId = currentUserId()
    stop?.()
    device = nextDevice
    device.recordUser(userId)
    page.start()
    persistenceManager.open(device.openTab())
    stop = startWorkspace()
    await page.restored()
    await settled()
  }

  async function signIn({ username, password }: TestAccount): Promise<void> {
    const { error } = await login(username, password)
    // A failed login is returned as a value, so it is thrown here to end the test with its
    // message.
    if (error) throw new Error(error)
    await settled()
  }

  async function signOut(): Promise<void> {
    await logout()
    await settled()
  }

  // The first start takes the same path as any later one.
  await reload()
  if (account) await signIn(account)
  // `currentDevice` is a function because `reload` can replace the device.
  return Object.assign(page, { reload, signIn, signOut, currentDevice: () => device })
}
