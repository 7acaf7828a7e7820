import { execFile } from 'node:child_process'
import { mkdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { BROWSER_SETTING } from '#src/main/shell/browser/findDesktopBrowser.ts'

/**
 * Enters the program as the one that opens a scheme's links. A Linux desktop finds that in a file of the user's own
 * applications. The link's address comes as the last argument of a new process, which hands it to the running one.
 */
export async function registerLinuxScheme(scheme: string, name: string): Promise<void> {
  const folder = join(process.env['XDG_DATA_HOME'] || join(homedir(), '.local/share'), 'applications')
  const file = `${scheme}-links.desktop`
  const { KESTRUNE_DATA_DIR: dataFolder, [BROWSER_SETTING]: browser } = process.env
  const settings = [
    // By its data folder, the new process finds the running one.
    ...(dataFolder ? [`KESTRUNE_DATA_DIR=${resolve(dataFolder)}`] : []),
    // Without a browser it would end before it hands over the link. A bare name is looked up among the programs.
    ...(browser ? [`${BROWSER_SETTING}=${browser.includes('/') ? resolve(browser) : browser}`] : []),
  ]
  const command = [...(settings.length > 0 ? ['env', ...settings] : []), process.execPath, process.argv[1]!].map(
    (part) => `"${part.replaceAll(/["\\`$]/g, '\\$&').replaceAll('%', '%%')}"`,
  )
  const entry = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${name}`,
    `Exec=${command.join(' ')} %u`,
    `Path=${process.cwd()}`,
    'NoDisplay=true',
    `MimeType=x-scheme-handler/${scheme};`,
  ]
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, file), `${entry.join('\n')}\n`)
  await promisify(execFile)('xdg-mime', ['default', file, `x-scheme-handler/${scheme}`])
}
