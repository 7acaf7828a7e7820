import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

type Environment = Record<string, string | undefined>

/** The name of the setting that holds the path of the browser. */
export const BROWSER_SETTING = 'KESTRUNE_DESKTOP_BROWSER'

const LINUX_NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
]
const MAC_PROGRAMS = ['Chromium', 'Google Chrome', 'Microsoft Edge']
const WINDOWS_PROGRAMS = [
  'Chromium/Application/chrome.exe',
  'Google/Chrome/Application/chrome.exe',
  'Microsoft/Edge/Application/msedge.exe',
]

/** The installed browser that shows the windows: the one that the setting names, or else Chromium, Chrome or Edge. */
export function findDesktopBrowser(environment: Environment): string | undefined {
  return environment[BROWSER_SETTING] || candidates(environment).find(isProgram)
}

function candidates(environment: Environment): string[] {
  switch (process.platform) {
    case 'win32': {
      const roots = [environment['ProgramFiles'], environment['ProgramFiles(x86)'], environment['LOCALAPPDATA']]
      return WINDOWS_PROGRAMS.flatMap((program) => roots.flatMap((root) => (root ? [join(root, program)] : [])))
    }
    case 'darwin':
      return MAC_PROGRAMS.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`)
    default: {
      const folders = (environment['PATH'] ?? '').split(delimiter)
      return LINUX_NAMES.flatMap((name) => folders.map((folder) => join(folder, name)))
    }
  }
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
