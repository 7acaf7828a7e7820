/** The main window may use every channel, a detached chart window only those that need no credentials. */
export type WindowIpcRole = 'main' | 'chart'

/** The host gives each window its role behind this prefix. It believes its own registry only, never this argument. */
export const WINDOW_ROLE_ARG_PREFIX = '--ks-window-role='

/** With this argument a window's bridge logs failed requests with the whole error. */
export const VERBOSE_BRIDGE_ARG = '--ks-verbose-bridge'

/** Arguments that name another role are skipped. Without a usable one the window is the main window. */
export function parseWindowIpcRoleFromArgv(argv: readonly string[]): WindowIpcRole {
  const named = argv
    .filter((argument) => argument.startsWith(WINDOW_ROLE_ARG_PREFIX))
    .map((argument) => argument.slice(WINDOW_ROLE_ARG_PREFIX.length))
  return named.find((role) => role === 'chart' || role === 'main') ?? 'main'
}
