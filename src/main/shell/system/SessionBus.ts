import { EventEmitter } from 'node:events'
import dbus, { type Message, type MessageBus } from 'dbus-next'

const BUS = { destination: 'org.freedesktop.DBus', path: '/org/freedesktop/DBus', interface: 'org.freedesktop.DBus' }

export interface BusObject {
  destination: string
  path: string
  interface: string
}

/** The message bus of the user's session, by which Linux desktops offer their tray and their notices. */
export class SessionBus extends EventEmitter<{ signal: [member: string, values: unknown[], interfaceName: string] }> {
  private constructor(readonly connection: MessageBus) {
    super()
    // The bus ends before this program when the user signs out.
    connection.on('error', () => {})
    connection.on('message', ({ type, member, body, interface: interfaceName }: Message) => {
      if (type === dbus.MessageType.SIGNAL) this.emit('signal', member, body, interfaceName)
    })
  }

  /** Resolves with undefined where there is no bus, and never with a bus that hangs. */
  static async connect(address = process.env['DBUS_SESSION_BUS_ADDRESS']): Promise<SessionBus | undefined> {
    if (!address) return undefined
    try {
      const bus = new SessionBus(dbus.sessionBus({ busAddress: address }))
      const answered = bus.call(BUS, 'GetId').then(() => bus)
      const failed = new Promise<undefined>((resolve) => bus.connection.on('error', () => resolve(undefined)))
      return await Promise.race([answered, failed])
    } catch {
      return undefined
    }
  }

  async call(target: BusObject, member: string, signature = '', ...body: unknown[]): Promise<unknown[]> {
    const reply = await this.connection.call(new dbus.Message({ ...target, member, signature, body }))
    return reply?.body ?? []
  }

  /** Whether a service runs, or would start when it is called. */
  async offers(name: string): Promise<boolean> {
    const lists = await Promise.all([this.call(BUS, 'ListNames'), this.call(BUS, 'ListActivatableNames')])
    return lists.some(([names]) => (names as string[]).includes(name))
  }

  /** The bus passes a signal on only to those who have asked for it. */
  async follow(interfaceName: string, argument?: string): Promise<void> {
    const rule = `type='signal',interface='${interfaceName}'${argument ? `,arg0='${argument}'` : ''}`
    await this.call(BUS, 'AddMatch', 's', rule)
  }

  close(): void {
    this.connection.disconnect()
  }
}
