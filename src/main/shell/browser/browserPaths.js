// Plain JavaScript, since the scripts in `tools/` look for a browser too, before any package is installed.
import { delimiter, join } from 'node:path'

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

/** @typedef {Record<string, string | undefined>} Environment */

/** Where Chromium, Chrome or Edge may be installed, the preferred one first. */
export function browserPaths(/** @type {Environment} */ environment) {
  switch (process.platform) {
    case 'win32': {
      const roots = [environment['ProgramFiles'], environment['ProgramFiles(x86)'], environment['LOCALAPPDATA']]
      return WINDOWS_PROGRAMS.flatMap((program) => roots.flatMap((root) => (root ? [join(root, program)] : [])))
    }
    case 'darwin':
      return MAC_PROGRAMS.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`)
    default:
      return pathsOnPath(LINUX_NAMES, environment)
  }
}

/** Where programs with these names would lie in the folders of PATH. */
export function pathsOnPath(/** @type {string[]} */ names, /** @type {Environment} */ environment) {
  const folders = (environment['PATH'] ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name)))
}
