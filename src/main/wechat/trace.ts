import { appendFile } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const TRACE_FILE = join(tmpdir(), 'kestrune-wechat-popup-trace.log')

/** Notes a step of the login window, where somebody can read later why a sign-in has failed. */
export function trace(message: string): void {
  appendFile(TRACE_FILE, `${new Date().toISOString()} ${message}\n`, { mode: 0o600 }, () => {})
}

/** Query and fragment may hold a token, so no address is written with them. */
export function tracedUrl(url: string): string {
  return url.replace(/[?#].*$/s, '')
}
