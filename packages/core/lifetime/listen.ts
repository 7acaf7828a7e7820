import type { Release } from './Owner.ts'

interface ListenOptions {
  capture?: boolean
  passive?: boolean
  once?: boolean
}

interface Target {
  addEventListener(type: string, listener: unknown, options?: ListenOptions): void
  removeEventListener(type: string, listener: unknown, options?: ListenOptions): void
}

/** Adds a listener and returns its release. The listener names its event's type: `(event: PointerEvent) => …`. */
export function listen(
  target: Target,
  type: string,
  listener: (event: never) => void,
  options?: ListenOptions,
): Release {
  target.addEventListener(type, listener, options)
  return () => target.removeEventListener(type, listener, options)
}
