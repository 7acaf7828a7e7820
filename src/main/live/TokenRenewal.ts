import { IPC_CHANNELS } from '#packages/core/desktop/channels.ts'
import type { MainWindow } from '#src/main/window/MainWindow.ts'

/** The main window may have been cut off when it was asked for the first time. */
const REPEAT_MS = 5000

/**
 * Only the main window can renew the access token, and while it rests nobody does. It is asked for a fresh one when a
 * service refuses what the host has, and hands it over like any other.
 */
export class TokenRenewal {
  private asked: { token: string | null; atMs: number } | undefined

  constructor(
    private readonly getToken: () => string | null,
    private readonly mainWindow: Pick<MainWindow, 'getMainWindow'>,
  ) {}

  /** Many requests may be refused at once, and one renewal serves them all. */
  readonly ask = (reason = 'auth_expired'): void => {
    const token = this.getToken()
    const nowMs = Date.now()
    if (this.asked?.token === token && nowMs - this.asked.atMs < REPEAT_MS) return
    this.asked = { token, atMs: nowMs }
    this.mainWindow.getMainWindow()?.send(IPC_CHANNELS.REALTIME_AUTH_FAILURE, reason)
  }
}
