import type { Surface } from './Surface.ts'

/** Returns a function that repeats what `draw` did to the surface, with every place, text and gradient known beforehand. */
export function recordDrawing(surface: Surface, draw: (recorder: Surface) => void): () => void {
  const steps: (() => unknown)[] = []
  const recorder = new Proxy(surface, {
    set(_, name, value) {
      steps.push(() => Reflect.set(surface, name, value))
      return Reflect.set(surface, name, value)
    },
    get(_, name: string) {
      const member: unknown = Reflect.get(surface, name)
      if (typeof member !== 'function') return member
      return (...args: unknown[]): unknown => {
        if (!/^(get|create|measure)/.test(name)) steps.push(member.bind(surface, ...args))
        return member.apply(surface, args)
      }
    },
  })
  draw(recorder)
  return () => steps.forEach((step) => step())
}
