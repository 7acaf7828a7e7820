import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

/** The user and the session, as `users/me` names them. */
export interface SessionIdentity {
  userId: string
  sessionIdentity: string
}

/** The workspace's share in signing in and out. A user's namespace is the user's id. */
export interface SessionWorkspace {
  /** Writes the debounced changes now, before the namespace changes. It may throw. */
  flushPendingWritesSync(): void
  /**
   * Resolves once the user's namespace is in use. A rejection fails the sign-in. `isFollowing` says that another tab has
   * signed in, and that this one only comes along.
   */
  enterUserNamespace(userId: string, way?: { isFollowing: boolean }): Promise<void>
  /** There is no identity after a hand-off, or when the service could not be asked. */
  bindCloudSync(userId: string, identity?: SessionIdentity): void
  /**
   * Returns as soon as the pipeline has started. Its failures are its own to report. `isUnreachable` says that the
   * service has just failed to answer, so the page should not wait for it a second time.
   */
  startPostLoginPipeline(userId: string, service?: { isUnreachable: boolean }): void
  /** Keeps the dirty keys for a later push. */
  stopCloudSync(): void
  /**
   * Switches to the anonymous namespace at once, cleans up after the one that was left, and reloads the anonymous
   * state. The sign-out does not wait for the promise, and only logs a rejection.
   */
  leaveUserNamespace(): Promise<void>
  closeAccountDialog(): void
}

/** What the session needs of the folders above `services/`. `app/start/` provides it. */
export interface SessionHost extends SessionWorkspace {
  /** Stops the page's own stream clients, if any run. */
  stopRealtimePolling(): void
}

let host: SessionHost | undefined

onStartFresh(() => provideSessionHost(undefined))

export function provideSessionHost(provided: SessionHost | undefined): void {
  host = provided
}

/** Returns nothing in a page that has a session but no workspace. */
export function findSessionHost(): SessionHost | undefined {
  return host
}
