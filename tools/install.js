// Gets a fresh clone ready: the packages that package-lock.json names and, for the tests, a browser and fonts.
// Plain JavaScript without packages, because it runs before they are installed.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { FASTEST_BROWSER, findBrowser, findProgram } from './browser.js'
import { whenChanged } from './whenChanged.js'

/**
 * What the tests of the desktop window need, by the names of their packages: a browser that has windows, and a display,
 * a window manager and a message bus for the one test that looks at them.
 */
const DESKTOP_PROGRAMS = {
  chromium: ['chromium-browser', 'google-chrome', 'google-chrome-stable'],
  xvfb: ['Xvfb'],
  openbox: [],
  dbus: ['dbus-daemon'],
}

const { engines } = JSON.parse(readFileSync('package.json', 'utf8'))
if (!fits(process.versions.node, engines.node)) {
  // An older npm would leave parts of the packages out without a word.
  console.error(`This project needs Node ${engines.node}, and this is ${process.versions.node}.`)
  process.exit(1)
}
if (/[#?]/.test(process.cwd())) {
  // The bundler takes what follows these signs for a part of an address, and would find no file.
  console.error(`This project can't be built in ${process.cwd()}. Move it to a path without "#" and "?".`)
  process.exit(1)
}

await whenChanged('node_modules/.installed', [readFileSync('package-lock.json')], () => {
  if (succeeds('npm ci --include=dev')) return
  console.error('The packages could not be installed; npm says why above.')
  process.exit(1)
})
if (process.argv[2] === 'browser') installBrowser()

function installBrowser() {
  const missing = [
    ...(findBrowser() ? [] : [FASTEST_BROWSER]),
    ...(hasChineseFont() ? [] : ['fonts-noto-cjk']),
    ...Object.entries(DESKTOP_PROGRAMS).flatMap(([name, names]) => (findProgram(name, ...names) ? [] : [name])),
  ]
  if (missing.length > 0 && process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    const install = 'apt-get -o DPkg::Lock::Timeout=300 install -y --no-install-recommends'
    // Not every relative of Debian has all of these packages. What counts is whether there is a browser afterwards.
    succeeds('apt-get update')
    succeeds(`${install} fontconfig ${missing.join(' ')}`)
  }
  if (!existsSync(findBrowser() ?? '')) {
    console.error('The tests need Chromium or Chrome, or its path in the setting BROWSER_PATH.')
    process.exit(1)
  }
}

/** Runs a command, which says by itself why it fails. */
function succeeds(/** @type {string} */ command) {
  return spawnSync(command, { stdio: 'inherit', shell: true }).status === 0
}

/**
 * @param {string} version
 * @param {string} range such as "^20.19.0 || >=22.12.0"
 */
function fits(version, range) {
  const [major = 0, minor = 0] = version.split('.').map(Number)
  return range.split('||').some((part) => {
    const [, sign, lowest, first] = /(\^|>=)(\d+)\.(\d+)/.exec(part) ?? []
    return major === Number(lowest) ? minor >= Number(first) : sign === '>=' && major > Number(lowest)
  })
}

function hasChineseFont() {
  return Boolean(spawnSync('fc-list', [':lang=zh', 'family'], { encoding: 'utf8' }).stdout)
}
