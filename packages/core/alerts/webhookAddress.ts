// Which addresses a webhook may have. The page judges the text; the service also judges what the name resolves to.

export const MAX_WEBHOOK_URL_LENGTH = 2000

/** Each is a first address and the number of its leading bits that count. */
const PRIVATE_IPV4: [string, number][] = [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 3],
]
const IPV4 = /^\d+\.\d+\.\d+\.\d+$/
/** Global unicast, without the two ranges that carry an IPv4 address inside (6to4 and Teredo). */
const PUBLIC_IPV6 = /^\[(?!2002:|2001:0?:)[23][\da-f]{3}:/
const LOCAL_NAME = /(?:^|\.)(?:localhost|local|internal)\.?$/

/** Returns undefined for anything but an HTTP or HTTPS address without a user name or password. */
export function parseWebhookUrl(text: string): URL | undefined {
  if (text.length > MAX_WEBHOOK_URL_LENGTH) return undefined
  try {
    const url = new URL(text)
    return ['http:', 'https:'].includes(url.protocol) && !url.username && !url.password ? url : undefined
  } catch {
    return undefined
  }
}

/** Takes a `URL`'s host name, in which every spelling of an address, such as 2130706433, has become the usual one. */
export function isPrivateHost(hostname: string): boolean {
  if (hostname.startsWith('[')) return !PUBLIC_IPV6.test(hostname)
  if (!IPV4.test(hostname)) return LOCAL_NAME.test(hostname)
  const address = toNumber(hostname)
  return PRIVATE_IPV4.some(([first, bits]) => address >>> (32 - bits) === toNumber(first) >>> (32 - bits))
}

function toNumber(ipv4: string): number {
  return ipv4.split('.').reduce((sum, part) => sum * 256 + Number(part), 0)
}
