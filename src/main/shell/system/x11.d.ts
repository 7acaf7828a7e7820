/** The part of the package that `XWindows.ts` uses. It has no types of its own. */
declare module 'x11' {
  export interface Display {
    client: Client
    screen: { root: number }[]
  }

  export interface Client {
    atoms: Record<string, number>
    /**
     * With `onlyIfExists` false, a name that the server doesn't know yet gets a new atom.
     */
    InternAtom(onlyIfExists: boolean, name: string, reply: Reply<number>): void
    QueryTree(window: number, reply: Reply<{ children: number[] }>): void
    /**
     * `offset` and `length` count in units of four bytes, but the length of `data` counts in
     * bytes.
     */
    GetProperty(
      remove: 0 | 1,
      window: number,
      property: number,
      type: number,
      offset: number,
      length: number,
      reply: Reply<{ type: number; data: Buffer }>,
    ): void
    /** The data's length counts in units of `unitBits`. */
    ChangeProperty(mode: 0, window: number, property: number, type: number, unitBits: 8 | 16 | 32, data: Buffer): void
    /**
     * Requests without a reply callback report a failure, such as a window that has gone, to the
     * client's `error` listener.
     */
    MapWindow(window: number): void
    UnmapWindow(window: number): void
    SendEvent(destination: number, propagate: 0 | 1, eventMask: number, event: Buffer): void
    on(event: 'error' | 'end', listener: (error: Error) => void): void
    terminate(): void
  }

  // Check `error` first: `value` is of use only without one, though its type doesn't say so.
  type Reply<Value> = (error: Error | null, value: Value) => void

  const x11: {
    createClient(reply: Reply<Display>): { on(event: 'error', listener: (error: Error) => void): void }
    eventMask: { SubstructureNotify: number; SubstructureRedirect: number }
  }
  export default x11
}
