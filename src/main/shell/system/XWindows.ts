import type { Client, Display } from 'x11'

/** What the window manager's protocol calls the sender of such a request: the user, by a program of theirs. */
const FROM_USER = 2
const REMOVE = 0
const ADD = 1
const CLIENT_MESSAGE = 33
const UNMAP_NOTIFY = 18
const ANY_TYPE = 0
const ATOM_TYPE = 4
/** In units of four bytes. */
const MAX_PROPERTY_LENGTH = 4096

type Mark = '_NET_WM_STATE_ABOVE' | '_NET_WM_STATE_DEMANDS_ATTENTION'

/** What an X11 window manager does with a browser's windows, and the browser has no command for. */
export class XWindows {
  /** What hidden windows were, such as maximised. */
  private readonly states = new Map<number, number[]>()
  /** A window that is hidden and shown at once must end up shown. */
  private last: Promise<void> = Promise.resolve()

  private constructor(
    private readonly x: Client,
    private readonly root: number,
    private readonly structureEvents: number,
  ) {}

  /** Resolves with undefined where there is no X11 display. */
  static async connect(): Promise<XWindows | undefined> {
    if (!process.env['DISPLAY']) return undefined
    const { default: x11 } = await import('x11')
    try {
      const { client, screen } = await new Promise<Display>((resolve, reject) => {
        x11.createClient((error, display) => (error ? reject(error) : resolve(display)))
      })
      // A window that has just gone is no reason to end the program, and neither is a display that has.
      client.on('error', () => {})
      return new XWindows(
        client,
        screen[0]!.root,
        x11.eventMask.SubstructureNotify | x11.eventMask.SubstructureRedirect,
      )
    } catch {
      return undefined
    }
  }

  /** The windows of a process, the oldest first. Without a window manager there are none. */
  async listOf(processId: number): Promise<number[]> {
    const windows = await this.read(this.root, '_NET_CLIENT_LIST')
    const owners = await Promise.all(windows.map((window) => this.read(window, '_NET_WM_PID')))
    return windows.filter((_, index) => owners[index]![0] === processId)
  }

  /** Whether the process has a window, other than the known ones, that the window manager is about to list. */
  async hasUnlisted(processId: number, known: ReadonlySet<number>): Promise<boolean> {
    const supported = await this.read(this.root, '_NET_SUPPORTED')
    if (!supported.includes(await this.atom('_NET_CLIENT_LIST'))) return false
    // Most window managers put a window into a frame of their own, and list it a moment later.
    const frames = await this.childrenOf(this.root)
    const windows = [...frames, ...(await Promise.all(frames.map((frame) => this.childrenOf(frame)))).flat()]
    const owners = await Promise.all(windows.map((window) => this.read(window, '_NET_WM_PID')))
    return windows.some((window, index) => owners[index]![0] === processId && !known.has(window))
  }

  /** The window leaves the screen and every list of windows, but goes on. */
  hide(window: number): Promise<void> {
    return (this.last = this.last.then(() => this.#withdraw(window)))
  }

  /** The window manager has forgotten that a hidden window was maximised or on top, and reads it anew. */
  show(window: number): Promise<void> {
    return (this.last = this.last.then(() => this.#map(window)))
  }

  async #withdraw(window: number) {
    this.states.set(window, await this.read(window, '_NET_WM_STATE'))
    this.x.UnmapWindow(window)
    // The window manager forgets the window only when it also hears of it by this event.
    const event = Buffer.alloc(32)
    event[0] = UNMAP_NOTIFY
    event.writeUInt32LE(this.root, 4)
    event.writeUInt32LE(window, 8)
    this.x.SendEvent(this.root, 0, this.structureEvents, event)
  }

  async #map(window: number) {
    const states = this.states.get(window) ?? []
    const data = Buffer.alloc(states.length * 4)
    states.forEach((state, index) => data.writeUInt32LE(state, index * 4))
    this.x.ChangeProperty(0, window, await this.atom('_NET_WM_STATE'), ATOM_TYPE, 32, data)
    this.x.MapWindow(window)
  }

  async activate(window: number): Promise<void> {
    await this.ask(window, '_NET_ACTIVE_WINDOW', [FROM_USER])
  }

  async mark(window: number, mark: Mark, isOn: boolean): Promise<void> {
    await this.ask(window, '_NET_WM_STATE', [isOn ? ADD : REMOVE, await this.atom(mark), 0, FROM_USER])
  }

  close(): void {
    this.x.terminate()
  }

  /** Sends the window manager a request about a window, by the name that its protocol has for it. */
  async ask(window: number, message: string, values: number[]) {
    const event = Buffer.alloc(32)
    event[0] = CLIENT_MESSAGE
    event[1] = 32
    event.writeUInt32LE(window, 4)
    event.writeUInt32LE(await this.atom(message), 8)
    values.forEach((value, index) => event.writeUInt32LE(value, 12 + index * 4))
    this.x.SendEvent(this.root, 0, this.structureEvents, event)
  }

  /** A window that has gone has no properties. */
  async read(window: number, property: string): Promise<number[]> {
    const name = await this.atom(property)
    return new Promise((resolve) => {
      this.x.GetProperty(0, window, name, ANY_TYPE, 0, MAX_PROPERTY_LENGTH, (error, value) => {
        const data = error ? Buffer.alloc(0) : value.data
        resolve(Array.from({ length: Math.floor(data.length / 4) }, (_, index) => data.readUInt32LE(index * 4)))
      })
    })
  }

  private childrenOf(window: number): Promise<number[]> {
    return new Promise((resolve) => {
      this.x.QueryTree(window, (error, tree) => resolve(error ? [] : tree.children))
    })
  }

  atom(name: string): Promise<number> {
    return new Promise((resolve, reject) => {
      this.x.InternAtom(false, name, (error, atom) => (error ? reject(error) : resolve(atom)))
    })
  }
}
