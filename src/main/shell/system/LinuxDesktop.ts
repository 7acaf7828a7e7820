/*
 * Ties the session bus, the tray and the notices of a Linux desktop together. `connect` asks once
 * what the desktop offers, and the later calls go by that answer without asking again. Callers
 * learn of a missing part by `undefined` or `false`, so they can do without it.
 */
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { Icon, MenuItem, Notice, Shell, Tray } from '#src/main/shell/Shell.ts'
import { SessionBus } from './SessionBus.ts'
import { hasStatusTray, StatusTray } from './StatusTray.ts'
import { SystemNotices } from './SystemNotices.ts'

const log = createLogger('Shell')

/** Tray and notices of a Linux desktop. Either may be missing. */
export class LinuxDesktop {
  private constructor(
    private readonly bus: SessionBus,
    private readonly hasTray: boolean,
    private readonly notices: SystemNotices | undefined,
  ) {}

  /** Resolves with undefined on other systems, and on a Linux without a desktop. */
  static async connect({ name, icon }: Pick<Shell, 'name' | 'icon'>): Promise<LinuxDesktop | undefined> {
    const bus = await SessionBus.connect()
    if (!bus) return undefined
    const [hasTray, notices] = await Promise.all([hasStatusTray(bus), SystemNotices.open(bus, name, icon)])
    return new LinuxDesktop(bus, hasTray, notices)
  }

  createTray(title: string, icon: Icon, items: MenuItem[]): Tray | undefined {
    return this.hasTray ? new StatusTray(this.bus, title, icon, items) : undefined
  }

  notify(notice: Notice): boolean {
    // The result doesn't wait for the desktop: `true` says that there is a notice service, and a
    // notice that fails later is only logged.
    this.notices?.show(notice).catch((error) => log.warn('A notice could not be shown.', error))
    return this.notices !== undefined
  }
}
