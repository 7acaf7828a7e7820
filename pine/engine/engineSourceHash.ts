/** Written in by the build. Absent where the sources run without one. */
declare const __PINE_ENGINE_SOURCE_SHA256__: string | undefined

const SHA256 = /^[\da-f]{64}$/

/**
 * Tells whether two programs run scripts alike: the page compares its own with that of a result from a service. "dev"
 * when it is not known.
 */
export const PINE_ENGINE_SOURCE_HASH =
  typeof __PINE_ENGINE_SOURCE_SHA256__ === 'string' && isSourceHash(__PINE_ENGINE_SOURCE_SHA256__)
    ? __PINE_ENGINE_SOURCE_SHA256__
    : 'dev'

export function isSourceHash(text: string): boolean {
  return SHA256.test(text)
}
