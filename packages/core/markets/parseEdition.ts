export const EDITIONS = ['cn', 'global'] as const
export type Edition = (typeof EDITIONS)[number]

export const DEFAULT_EDITION: Edition = 'cn'

export function isEdition(value: unknown): value is Edition {
  return EDITIONS.some((edition) => edition === value)
}

/** Throws on a wrong setting, so that such a build never starts. */
export function parseEdition(raw: unknown): Edition {
  const value = typeof raw === 'string' ? raw.trim() : raw
  if (value === undefined || value === null || value === '') return DEFAULT_EDITION
  if (isEdition(value)) return value
  throw new Error(`KESTRUNE_EDITION 只能是 ${EDITIONS.join(' / ')}，收到：${JSON.stringify(raw)}`)
}
