/*
 * Plays the desktop's side of a private session bus: a panel and a notice server that record what
 * programs send them, for a test to inspect. They answer only after the test has exported them on
 * a connection and requested their names.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import dbus from 'dbus-next'
import { onTestFinished } from 'vitest'
import { SessionBus } from './SessionBus.ts'

/** A desktop's panel, as far as programs see it. */
export class Panel extends dbus.interface.Interface {
  readonly IsStatusNotifierHostRegistered = true
  readonly icons: string[] = []

  RegisterStatusNotifierItem(name: string) {
    this.icons.push(name)
  }
}
Panel.configureMembers({
  properties: { IsStatusNotifierHostRegistered: { signature: 'b', access: 'read' } },
  methods: { RegisterStatusNotifierItem: { inSignature: 's' } },
})

export class NoticeServer extends dbus.interface.Interface {
  readonly notices: unknown[][] = []

  Notify(...values: unknown[]) {
    // `push` returns the new length, which serves as the notice's id: 1 for the first, 2 for the
    // second.
    return this.notices.push(values)
  }

  ActionInvoked(id: number) {
    // The returned list becomes the signal's arguments, in the order of the signature 'us'.
    return [id, 'default']
  }
}
NoticeServer.configureMembers({
  methods: { Notify: { inSignature: 'susssasa{sv}i', outSignature: 'u' } },
  signals: { ActionInvoked: { signature: 'us' } },
})

/** A message bus, on which a test plays the desktop. */
export async function openDesktop() {
  const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'])
  onTestFinished(() => void daemon.kill())
  const [output] = (await once(daemon.stdout, 'data')) as [Buffer]
  const address = output.toString().trim()
  const connect = async () => {
    const bus = (await SessionBus.connect(address))!
    onTestFinished(() => bus.close())
    return bus
  }
  // Two separate connections let the desktop and the program under test meet as different clients.
  return { address, desktop: await connect(), bus: await connect() }
}
