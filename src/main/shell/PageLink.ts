/** What the shell gives the bridge of a window's page, before the page's own scripts run. */
export interface PageLink {
  /** As `createWindow` got them. */
  readonly args: readonly string[]
  /** Rejects when nobody handles the channel, the handler failed, or an argument can't be copied. */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  /** Throws when an argument can't be copied. */
  send(channel: string, ...args: unknown[]): void
  /** Calls the listener with the arguments of each message from the host, until the returned function is called. */
  on(channel: string, listener: (...args: unknown[]) => void): () => void
}
