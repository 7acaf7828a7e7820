/**
 * A fast fingerprint of a text, which is no protection against forgery: the length in base 36 and both lanes of the
 * cyrb53 hash, seeded with the length.
 */
export function hashScriptText(text?: string | null): string {
  const source = text ?? ''
  let h1 = 0xdeadbeef ^ source.length
  let h2 = 0x41c6ce57 ^ source.length
  for (let index = 0; index < source.length; index++) {
    const unit = source.charCodeAt(index)
    h1 = Math.imul(h1 ^ unit, 2654435761)
    h2 = Math.imul(h2 ^ unit, 1597334677)
  }
  h1 = mix(h1, h2)
  h2 = mix(h2, h1)
  return `${source.length.toString(36)}-${toHex(h2)}${toHex(h1)}`
}

function mix(lane: number, other: number): number {
  return Math.imul(lane ^ (lane >>> 16), 2246822507) ^ Math.imul(other ^ (other >>> 13), 3266489909)
}

function toHex(lane: number): string {
  return (lane >>> 0).toString(16).padStart(8, '0')
}
