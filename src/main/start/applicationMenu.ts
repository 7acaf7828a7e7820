/*
 * Builds the menu bar as plain data, four menus whose entries are actions that the shell carries
 * out itself. Short lists of action names are turned into labelled items by one local function,
 * and the platform decides which lists go in. Nothing is installed here: the caller hands the
 * result to the shell, and has to build it anew when the language changes.
 */
import { getDesktopEditionConfig } from '#packages/core/desktop/desktopEdition.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import {
  defaultMainLocale,
  translateMain,
  type MainLocaleId,
  type MainMessageKey,
} from '#src/main/language/mainI18n.ts'
import type { Menu, MenuItem, StandardAction } from '#src/main/shell/Shell.ts'

type Entry = StandardAction | '-'

/** The entries that a platform has. Each is an action of the shell's own, labelled by the text of the same name. */
const MAC_PROGRAM: Entry[] = ['about', '-', 'services', '-', 'hide', 'hideOthers', 'showAll', '-', 'quit']
const FILE: Entry[] = ['closeWindow', '-', 'quit']
const EDIT: Entry[] = ['undo', 'redo', '-', 'cut', 'copy', 'paste', 'delete', '-', 'selectAll']
const ZOOM: Entry[] = ['-', 'actualSize', 'zoomIn', 'zoomOut', '-', 'toggleFullScreen']
const WINDOW: Entry[] = ['minimize', 'zoom']

interface MenuOptions {
  platform: NodeJS.Platform
  isDev: boolean
  edition?: typeof EDITION
  locale?: MainLocaleId
}

/** The menu bar, from left to right. */
export function buildApplicationMenuTemplate(options: MenuOptions): Menu[] {
  // Without a locale, the edition decides the language: `cn` alone gives Chinese labels.
  const { platform, isDev, edition = EDITION, locale = defaultMainLocale(edition) } = options
  const { displayName: name } = getDesktopEditionConfig(edition)
  // The program's name is filled into the texts, so `menu.quit` reads "Quit Kestrune" in the
  // global edition.
  const translate = (key: MainMessageKey) => translateMain(locale, key, { name })
  const menu = (label: string, entries: Entry[]): Menu => ({
    label,
    items: entries.map((action): MenuItem =>
      action === '-' ? { type: 'separator' } : { type: 'standard', action, label: translate(`menu.${action}`) },
    ),
  })
  // `quit` is in the first menu either way.
  const isMac = platform === 'darwin'
  return [
    isMac ? menu(name, MAC_PROGRAM) : menu(translate('menu.file'), FILE),
    menu(translate('menu.edit'), EDIT),
    menu(translate('menu.view'), ['reload', 'forceReload', ...(isDev ? (['devTools'] as const) : []), ...ZOOM]),
    menu(translate('menu.window'), [...WINDOW, ...(isMac ? (['-', 'bringAllToFront'] as const) : [])]),
  ]
}
