import { OFFICIAL_SITE_ORIGIN } from '#services/config/options.ts'

export function buildInviteLink(code: string): string {
  const invitation = code.trim().toUpperCase()
  return invitation ? `${OFFICIAL_SITE_ORIGIN}/?code=${encodeURIComponent(invitation)}` : OFFICIAL_SITE_ORIGIN
}

/** Empty for a script without an id. */
export function buildScriptShareLink(scriptId: string, baseOrigin = OFFICIAL_SITE_ORIGIN): string {
  const id = scriptId.trim()
  return id ? `${baseOrigin}/app/?script=${encodeURIComponent(id)}` : ''
}
