import { spawn } from 'node:child_process'
import { once } from 'node:events'

/** The program gets the address as one argument, and no command interpreter sees it. */
const OPENERS: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}
const LINUX_OPENER = ['xdg-open']

/** Opens an address with the program that the system has for it. Rejects when the system can't. */
export async function openLink(url: string): Promise<void> {
  const [program, ...args] = OPENERS[process.platform] ?? LINUX_OPENER
  // A text that isn't an address could be taken for an option.
  const child = spawn(program!, [...args, new URL(url).href], { stdio: 'ignore', detached: true })
  const [code] = await once(child, 'exit')
  if (code !== 0) throw new Error(`The system could not open the link (status ${code}).`)
}
