/*
 * Turns the small text file beside the installed program into a flat record of where the download
 * came from. Two of its lines are parsed as web addresses, and the query of the download address
 * goes through one cleaner per field. Fields whose cleaner finds nothing usable are left out, and
 * a record without a field is `undefined`, not an empty object.
 */
import { readFileSync, statSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { withoutControlCharacters } from '#packages/core/records/trimmedText.ts'

const INSTALL_SOURCE_FILE = 'install-source.txt'
const MAX_FILE_BYTES = 16 * 1024
const MAX_HOST_LENGTH = 100
const TRAFFIC_TYPES = ['search-referrer', 'campaign', 'referral', 'direct']

type Clean = (value: string) => string | undefined

/** What the site's download links tell about the visit that led to them. */
const QUERY_FIELDS = {
  seoTrafficType: ['ks_t', (value: string) => TRAFFIC_TYPES.find((type) => type === value)],
  seoSearchEngine: ['ks_e', token(20)],
  firstLandingPath: ['ks_lp', sitePath(120)],
  growthSource: ['ks_s', text(80)],
  growthMedium: ['ks_m', text(80)],
  growthCampaign: ['ks_c', text(80)],
  growthChannel: ['ks_ch', text(80)],
  growthLandingPath: ['ks_glp', sitePath(120)],
  bdVid: ['ks_bv', token(128)],
  websiteAnonymousId: ['ks_aid', token(64)],
  downloadDate: ['ks_d', date],
} satisfies Record<string, [parameter: string, clean: Clean]>

/** Fields are absent where nothing usable is known. */
export type InstallSourceInfo = Partial<Record<'downloadHost' | 'referrerHost' | keyof typeof QUERY_FIELDS, string>>

/** Reads where the installer was downloaded from. The installer leaves that beside the program. */
export function readInstallSource(programPath: string): InstallSourceInfo | undefined {
  const path = join(dirname(programPath), INSTALL_SOURCE_FILE)
  try {
    const file = statSync(path)
    // The size is checked before the read, so a file above 16 KiB is not loaded.
    return file.isFile() && file.size <= MAX_FILE_BYTES ? parseInstallSource(readFileSync(path, 'utf8')) : undefined
  } catch {
    return undefined
  }
}

export function parseInstallSource(content: string): InstallSourceInfo | undefined {
  const download = webAddress(readLine(content, 'HostUrl'))
  const query = download?.searchParams
  // A missing parameter, or a missing address, reaches the cleaners as an empty string, which
  // yields no field.
  const fields = [
    ['downloadHost', download?.hostname.slice(0, MAX_HOST_LENGTH)],
    ['referrerHost', webAddress(readLine(content, 'ReferrerUrl'))?.hostname.slice(0, MAX_HOST_LENGTH)],
    ...Object.entries(QUERY_FIELDS).map(([field, [parameter, clean]]) => [field, clean(query?.get(parameter) ?? '')]),
  ]
  // Empty strings go as well as `undefined`, because `text` does not turn one into the other.
  const known = fields.filter(([, value]) => value)
  return known.length > 0 ? (Object.fromEntries(known) as InstallSourceInfo) : undefined
}

/** The first line of a key counts, in any letter case. */
function readLine(content: string, key: string): string | undefined {
  // The equals sign is part of the prefix, so a longer key that begins alike does not match.
  const start = `${key.toLowerCase()}=`
  const line = content.split(/\r?\n/).find((candidate) => candidate.toLowerCase().startsWith(start))
  return line?.slice(start.length).trim()
}

function webAddress(address = ''): URL | undefined {
  // The scheme is tested too, since `URL.canParse` alone would accept `ftp:`.
  return /^https?:/i.test(address) && URL.canParse(address) ? new URL(address) : undefined
}

/** A longer token would be another one when cut, and is dropped. */
function token(maxLength: number): Clean {
  return (value) => {
    const trimmed = value.trim()
    return trimmed.length <= maxLength && /^[\w.~-]+$/.test(trimmed) ? trimmed : undefined
  }
}

/**
 * Free text is cut to its limit, where `token` drops the value. These factories must stay hoisted
 * functions, as `QUERY_FIELDS` calls them while the module loads.
 */
function text(maxLength: number): Clean {
  return (value) => withoutControlCharacters(value.trim()).slice(0, maxLength)
}

function sitePath(maxLength: number): Clean {
  return (value) => {
    // Unwanted characters go before the cut, so they use up none of the length: `/a b?c` becomes
    // `/abc`.
    const path = value
      .trim()
      .replace(/[^/\w.%~-]/g, '')
      .slice(0, maxLength)
    return path.startsWith('/') ? path : undefined
  }
}

function date(value: string): string | undefined {
  return /^[0-9]{8}$/.test(value) ? `${value.slice(0, 4)}-${value.slice(4, 6)}-${value.slice(6)}` : undefined
}
