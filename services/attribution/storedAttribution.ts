// How the user found the product, kept between visits: by a campaign link, by an invitation, or from a known site.
import { deviceStore } from '#app/platform/browserStores.ts'
import { REGISTER_INVITE_CODE } from '#packages/core/markets/edition.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { CAMPAIGN_PARAMETERS, cleanLandingPath, knownSourceOf } from './trafficSource.ts'

const ATTRIBUTION_KEY = 'ks_attribution'
const MAX_INVITATION_LENGTH = 32

const TRACKED_MEMBERS = [
  'utmSource',
  'utmMedium',
  'utmCampaign',
  'channel',
  'creator',
  'offer',
  'invitationCode',
  'landingPath',
] as const

/** The longest text that each member of the stored record keeps. */
const LIMITS = {
  utmSource: 80,
  utmMedium: 80,
  utmCampaign: 120,
  channel: 80,
  landingPath: 120,
  bdVid: 255,
  logidUrl: 1024,
}

const GROWTH_SOURCES = {
  growthSource: 'utmSource',
  growthMedium: 'utmMedium',
  growthCampaign: 'utmCampaign',
  growthChannel: 'channel',
  growthLandingPath: 'landingPath',
  bdVid: 'bdVid',
  logidUrl: 'logidUrl',
} as const

type StoredAttribution = Partial<Record<(typeof TRACKED_MEMBERS)[number], string>>
type GrowthContext = Partial<Record<keyof typeof GROWTH_SOURCES, string>>

export function readStoredAttribution(): StoredAttribution | undefined {
  const stored = deviceStore.getRecord(ATTRIBUTION_KEY)
  if (!stored) return undefined
  const present = TRACKED_MEMBERS.filter((member) => typeof stored[member] === 'string')
  return Object.fromEntries(present.map((member) => [member, stored[member]]))
}

/** Returns the attribution in the form in which other requests carry it. */
export function readGrowthContext(): GrowthContext {
  const stored = deviceStore.getRecord(ATTRIBUTION_KEY) ?? {}
  const members = Object.entries(GROWTH_SOURCES).map(([member, source]) => [member, cut(stored[source], source)])
  return Object.fromEntries(members.filter(([, text]) => text))
}

/** A campaign replaces what is stored. A referrer only fills a record that has no source yet. */
export function updateStoredAttribution(path: string, query: string, referrer: string): void {
  const stored = deviceStore.getRecord(ATTRIBUTION_KEY) ?? {}
  const { invite } = readLandingParameters(path, query)
  const source = describeCampaign(new URLSearchParams(query)) ?? describeReferrer(stored, referrer)
  if (!source && !invite) return
  const updated = {
    ...stored,
    ...source,
    ...(invite && { invitationCode: invite }),
    landingPath: cleanLandingPath(path, LIMITS.landingPath),
    capturedAt: new Date().toISOString(),
  }
  deviceStore.set(ATTRIBUTION_KEY, JSON.stringify(updated))
}

/** `login` says that the link asks for the sign-in dialog. */
export function readLandingParameters(path = location.pathname, query = location.search) {
  const parameters = new URLSearchParams(query)
  // On a sign-in path, `code` is WeChat's one-time code and no invitation.
  const code = isSignInPath(path) ? '' : trimmedText(parameters.get('code'))
  return { invite: code.slice(0, MAX_INVITATION_LENGTH) || undefined, login: parameters.has('login') }
}

export function pendingInvitationCode(): string | undefined {
  if (!REGISTER_INVITE_CODE) return undefined
  return readLandingParameters().invite ?? readStoredAttribution()?.invitationCode
}

export function isSignInPath(path: string): boolean {
  return path.includes('/auth/')
}

function describeCampaign(parameters: URLSearchParams) {
  if (!CAMPAIGN_PARAMETERS.some((name) => parameters.get(name))) return undefined
  const utmSource = cut(parameters.get('utm_source'), 'utmSource')
  const channel = cut(parameters.get('channel'), 'channel')
  return {
    // Medium and campaign belong to their source, so a new source replaces them even when it names none.
    ...(utmSource && {
      utmSource,
      utmMedium: cut(parameters.get('utm_medium'), 'utmMedium'),
      utmCampaign: cut(parameters.get('utm_campaign'), 'utmCampaign'),
    }),
    ...(channel && { channel }),
  }
}

function describeReferrer(stored: Record<string, unknown>, referrer: string) {
  const utmSource = stored['utmSource'] || stored['bdVid'] ? undefined : knownSourceOf(referrer)
  return utmSource ? { utmSource, utmMedium: 'referral' } : undefined
}

function cut(value: unknown, member: keyof typeof LIMITS): string | undefined {
  return trimmedText(value).slice(0, LIMITS[member]) || undefined
}
