/*
 * Tests the tray and the notices over a message bus, with `desktop` in the part of the panel or
 * notice server and `bus` as the program's side. The first two tests check that a service is
 * reported missing, then export it, take its name and use it. They run on Linux only, while the
 * last one needs no bus and runs everywhere.
 */
import dbus from 'dbus-next'
import { expect, test, vi } from 'vitest'
import { NoticeServer, openDesktop, Panel } from './FakeDesktop.testing.ts'
import { SessionBus } from './SessionBus.ts'
import { hasStatusTray, StatusTray } from './StatusTray.ts'
import { SystemNotices } from './SystemNotices.ts'

/**
 * Four different bytes, so that a wrong byte order can't go unseen.
 */
const ICON = [{ width: 1, height: 1, pixels: Uint8Array.of(1, 2, 3, 4) }]

const onLinux = test.runIf(process.platform === 'linux')

onLinux('the tray shows icon and menu, and passes clicks on', async () => {
  const { desktop, bus } = await openDesktop()
  expect(await hasStatusTray(bus)).toBe(false)
  const panel = new Panel('org.kde.StatusNotifierWatcher')
  desktop.connection.export('/StatusNotifierWatcher', panel)
  await desktop.connection.requestName('org.kde.StatusNotifierWatcher', 0)
  expect(await hasStatusTray(bus)).toBe(true)

  const [show, check] = [vi.fn(), vi.fn()]
  const tray = new StatusTray(bus, 'Kestrune', ICON, [
    { type: 'action', label: 'Show_it', click: show },
    { type: 'separator' },
    { type: 'checkbox', label: 'Stay', isChecked: true, click: check },
  ])
  // The registration may still be under way here, yet the panel must find this text when it reads
  // the properties.
  tray.setToolTip('Watching')
  const clicked = vi.fn()
  tray.on('click', clicked)
  // The constructor doesn't wait for the registration, so the test polls. What the panel receives
  // is the bus name to call.
  await expect.poll(() => panel.icons.length).toBe(1)
  const destination = panel.icons[0]!

  const item = { destination, path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' }
  const properties = { ...item, interface: 'org.freedesktop.DBus.Properties' }
  const [shown] = (await desktop.call(properties, 'GetAll', 's', item.interface)) as [Record<string, dbus.Variant>]
  expect(shown['IconPixmap']!.value).toEqual([[1, 1, Buffer.of(4, 3, 2, 1)]])
  expect(shown['ToolTip']!.value).toEqual(['', [], 'Watching', ''])
  await desktop.call(item, 'Activate', 'ii', 0, 0)
  expect(clicked).toHaveBeenCalledOnce()

  const menu = { destination, path: '/MenuBar', interface: 'com.canonical.dbusmenu' }
  const readMenu = async () => {
    // The menu heeds only the first argument, the root. The number skipped in the answer is the
    // revision.
    const [, [, , entries]] = (await desktop.call(menu, 'GetLayout', 'iias', 0, -1, [])) as [
      number,
      [number, object, dbus.Variant[]],
    ]
    return entries.map(({ value: [, fields] }) =>
      Object.fromEntries(
        Object.entries(fields as Record<string, dbus.Variant>).map(([name, { value }]) => [name, value]),
      ),
    )
  }
  expect(await readMenu()).toEqual([
    { label: 'Show__it' },
    { type: 'separator' },
    { label: 'Stay', 'toggle-type': 'checkmark', 'toggle-state': 1 },
  ])
  // Separators count as places too, so 1 is the action and 3 the checkbox. That one began checked,
  // so its handler gets `false` and the next reading shows 0.
  for (const id of [1, 3]) await desktop.call(menu, 'Event', 'isvu', id, 'clicked', new dbus.Variant('s', ''), 0)
  expect({ show: show.mock.calls.length, check: check.mock.calls }).toEqual({ show: 1, check: [[false]] })
  expect((await readMenu())[2]).toMatchObject({ 'toggle-state': 0 })
  tray.destroy()
})

onLinux('a notice reaches the desktop as plain text, and a click on it comes back', async () => {
  const { desktop, bus } = await openDesktop()
  const icon = () => ICON[0]!
  expect(await SystemNotices.open(bus, 'Kestrune', icon)).toBeUndefined()
  const server = new NoticeServer('org.freedesktop.Notifications')
  desktop.connection.export('/org/freedesktop/Notifications', server)
  await desktop.connection.requestName('org.freedesktop.Notifications', 0)

  const notices = (await SystemNotices.open(bus, 'Kestrune', icon))!
  const onClick = vi.fn()
  await notices.show({ title: 'Alert', body: 'A < B & C', isPersistent: true, onClick })
  // The arguments of `Notify` in their order, without the replaced number, the icon, the actions
  // and the hints.
  const [name, , , title, body, , , timeout] = server.notices[0]!
  expect({ name, title, body, timeout }).toEqual({
    name: 'Kestrune',
    title: 'Alert',
    body: 'A &lt; B &amp; C',
    timeout: 0,
  })
  // `show` has kept the handler under the number that the server returned, so this counts on the
  // first notice having number 1.
  server.ActionInvoked(1)
  await expect.poll(() => onClick.mock.calls.length).toBe(1)
  await notices.show({ title: 'Saved', body: 'The picture' })
  // The desktop takes it away after a time of its own.
  expect(server.notices[1]!.at(-1)).toBe(-1)
})

test('no bus, no tray and no notices', async () => {
  // An address without a socket behind it must resolve, not reject.
  expect(await SessionBus.connect('unix:path=/nowhere/bus')).toBeUndefined()
})
