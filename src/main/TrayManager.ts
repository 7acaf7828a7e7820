import type { DesktopEditionConfig } from '#packages/core/desktop/desktopEdition.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createAppDisplayIcon } from './appIcon.ts'
import type { MainLocale } from './language/MainLocale.ts'
import { createMainLogger } from './logger.ts'
import type { SettingsStore } from './settings/SettingsStore.ts'
import type { Bitmap, Icon, MenuItem, Shell, Tray } from './shell/Shell.ts'
import { CLOSE_TO_TRAY_KEY, resolveCloseToTray, type MainWindow } from './window/MainWindow.ts'

const ICON_SIZE = 16
const MAX_TOOLTIP_LENGTH = 200
const FLASH_SWAP_MS = 500
const FLASH_DURATION_MS = 5000
/** Blue, green, red and alpha of the amber that shows in turn with the icon while it flashes. */
const HIGHLIGHT_PIXEL = [60, 161, 219, 255]

const log = createMainLogger('App')

interface Surroundings {
  shell: Shell
  storage: SettingsStore
  locale: MainLocale
  edition: DesktopEditionConfig
  mainWindow: MainWindow
}

/**
 * The icon in the system's tray. It shows that the program still watches the market while its window is closed, brings
 * the window back, and flashes for an alert. Where the system has no tray, it does nothing.
 */
export class TrayManager {
  private shown: ShownTray | undefined

  constructor(private readonly surroundings: Surroundings) {}

  get hasIcon(): boolean {
    return this.shown !== undefined
  }

  /** After `destroy` it shows the icon again, as when a page has ended a quit. */
  init(): void {
    if (this.shown) return
    const icon = createAppDisplayIcon(ICON_SIZE)
    const tray = this.surroundings.shell.createTray(icon, [])
    if (!tray) return
    this.shown = new ShownTray(tray, icon, this.surroundings)
    log.info('[Tray] System tray initialized')
  }

  destroy(): void {
    this.shown?.dispose()
    this.shown = undefined
  }

  setToolTip(text: string): void {
    this.shown?.setToolTip(text)
  }

  flash(): void {
    this.shown?.flash()
  }
}

class ShownTray extends Owner {
  private readonly flashing: Slot
  private hasDefaultToolTip = true

  constructor(
    private readonly tray: Tray,
    private readonly icon: Icon,
    private readonly surroundings: Surroundings,
  ) {
    super()
    this.own(() => tray.destroy())
    // Released before the icon, which it puts back.
    this.flashing = this.own(new Slot())
    this.own(surroundings.locale.onMainLocaleChange(() => this.translate()))
    tray.on('click', () => surroundings.mainWindow.toggleShown())
    this.translate()
  }

  setToolTip(text: string): void {
    this.hasDefaultToolTip = false
    this.tray.setToolTip(text.slice(0, MAX_TOOLTIP_LENGTH))
  }

  /** A second flash replaces the first. */
  flash(): void {
    const highlight = [createHighlight(ICON_SIZE), createHighlight(2 * ICON_SIZE)]
    let isHighlighted = false
    const swap = () => {
      isHighlighted = !isHighlighted
      this.tray.setIcon(isHighlighted ? highlight : this.icon)
    }
    const swapping = setInterval(swap, FLASH_SWAP_MS)
    const ending = setTimeout(() => this.flashing.clear(), FLASH_DURATION_MS)
    this.flashing.set(() => {
      clearInterval(swapping)
      clearTimeout(ending)
      if (isHighlighted) swap()
    })
    log.info('[Tray] Flash started (5s)')
  }

  private translate(): void {
    const { locale, edition } = this.surroundings
    this.tray.setItems(this.createItems())
    if (this.hasDefaultToolTip) {
      this.tray.setToolTip(edition.edition === 'cn' ? locale.mt('tray.tooltip') : edition.trayTooltip)
    }
  }

  private createItems(): MenuItem[] {
    const { storage, locale, mainWindow } = this.surroundings
    return [
      { type: 'action', label: locale.mt('tray.show'), click: () => mainWindow.bringForward() },
      {
        type: 'checkbox',
        label: locale.mt('tray.closeToTray'),
        isChecked: resolveCloseToTray(storage.get(CLOSE_TO_TRAY_KEY)),
        click: (isChecked) => this.setCloseToTray(isChecked),
      },
      { type: 'separator' },
      { type: 'action', label: locale.mt('tray.quit'), click: () => this.quit() },
    ]
  }

  /** The window has to know first, or it would only hide. */
  private quit(): void {
    this.surroundings.mainWindow.setAppQuitting(true)
    this.surroundings.shell.quit()
  }

  private setCloseToTray(isOn: boolean): void {
    try {
      this.surroundings.storage.set(CLOSE_TO_TRAY_KEY, isOn)
      log.info(`[Tray] closeToTray=${isOn ? 'on' : 'off'}`)
    } catch (error) {
      log.error('[Tray] Failed to persist closeToTray:', error)
    }
  }
}

function createHighlight(size: number): Bitmap {
  return {
    width: size,
    height: size,
    pixels: Uint8Array.from({ length: size * size * 4 }, (_, at) => HIGHLIGHT_PIXEL[at % 4]!),
  }
}
