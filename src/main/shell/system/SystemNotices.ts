import dbus from 'dbus-next'
import type { Bitmap, Notice } from '#src/main/shell/Shell.ts'
import type { SessionBus } from './SessionBus.ts'

const SERVICE = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
}
/** The action that a click on the notice itself means. */
const DEFAULT_ACTION = 'default'
const SYSTEM_TIMEOUT = -1
const NO_TIMEOUT = 0
const ICON_EDGE = 64

/** Notices of the desktop. Where the user clicks one, it goes, and its `onClick` runs. */
export class SystemNotices {
  private readonly clicks = new Map<number, () => void>()

  private constructor(
    private readonly bus: SessionBus,
    private readonly appName: string,
    private readonly icon: Bitmap,
  ) {
    bus.on('signal', (member, [id], interfaceName) => {
      if (interfaceName !== SERVICE.interface) return
      if (member === 'ActionInvoked') this.clicks.get(id as number)?.()
      if (member === 'NotificationClosed') this.clicks.delete(id as number)
    })
  }

  /** Resolves with undefined where the desktop has no notices. */
  static async open(bus: SessionBus, appName: string, icon: (edge: number) => Bitmap) {
    if (!(await bus.offers(SERVICE.destination))) return undefined
    await bus.follow(SERVICE.interface)
    return new SystemNotices(bus, appName, icon(ICON_EDGE))
  }

  async show({ title, body, iconPath, isPersistent, onClick }: Notice): Promise<void> {
    const image = iconPath ? { 'image-path': new dbus.Variant('s', iconPath) } : { 'image-data': imageOf(this.icon) }
    const [id] = await this.bus.call(
      SERVICE,
      'Notify',
      'susssasa{sv}i',
      this.appName,
      0,
      '',
      title,
      escapeMarkup(body),
      // The default action has no button, so its label never shows.
      onClick ? [DEFAULT_ACTION, ''] : [],
      { ...image, 'sound-name': new dbus.Variant('s', 'message-new-instant') },
      isPersistent ? NO_TIMEOUT : SYSTEM_TIMEOUT,
    )
    if (onClick) this.clicks.set(id as number, onClick)
  }
}

/** Most desktops read a few tags in the body, and would swallow a bare "<". */
function escapeMarkup(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
}

function imageOf({ width, height, pixels }: Bitmap) {
  const bytes = Buffer.alloc(pixels.length)
  for (let at = 0; at < pixels.length; at += 4) {
    bytes[at] = pixels[at + 2]!
    bytes[at + 1] = pixels[at + 1]!
    bytes[at + 2] = pixels[at]!
    bytes[at + 3] = pixels[at + 3]!
  }
  return new dbus.Variant('(iiibiiay)', [width, height, width * 4, true, 8, 4, bytes])
}
