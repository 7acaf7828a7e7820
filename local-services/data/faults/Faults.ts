import type { Release } from '#packages/core/lifetime/Owner.ts'
import type { Fault, LastingFault } from './Fault.ts'

type Kind = LastingFault['kind']
type FaultOf<K extends Kind> = Extract<LastingFault, { kind: K }>

interface FaultListener {
  onAdded(fault: Fault): void
  onLifted(fault: Fault): void
}

const PASSING_KINDS: readonly Fault['kind'][] = ['invalidatedBar', 'resync', 'errorFrame', 'cut']

/**
 * Holds the faults that a test has asked for. The service consults it at each place where a fault can occur. `Fault.ts`
 * lists the kinds.
 */
export class Faults {
  /** The active faults, each with the number of times that it may still occur. */
  private readonly inForce = new Map<Fault, number>()
  private readonly listeners = new Set<FaultListener>()

  /** Activates a fault, and returns the function that lifts it. */
  add(fault: Fault): Release {
    const times = ('times' in fault ? fault.times : undefined) ?? Infinity
    if (!PASSING_KINDS.includes(fault.kind) && times > 0) this.inForce.set(fault, times)
    for (const listener of this.listeners) listener.onAdded(fault)
    return () => this.lift(fault)
  }

  clear(): void {
    for (const fault of this.inForce.keys()) this.lift(fault)
  }

  /** Returns the matching faults, oldest first. */
  all<K extends Kind>(kind: K, matches: (fault: FaultOf<K>) => boolean = () => true): FaultOf<K>[] {
    if (this.inForce.size === 0) return []
    return [...this.inForce.keys()].filter((fault): fault is FaultOf<K> => fault.kind === kind).filter(matches)
  }

  /** Returns the oldest matching fault, and counts one occurrence of it. */
  strike<K extends Kind>(kind: K, matches?: (fault: FaultOf<K>) => boolean): FaultOf<K> | undefined {
    const [fault] = this.all(kind, matches)
    if (!fault) return undefined
    const timesLeft = this.inForce.get(fault)! - 1
    if (timesLeft > 0) this.inForce.set(fault, timesLeft)
    else this.lift(fault)
    return fault
  }

  listen(listener: FaultListener): Release {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  private lift(fault: Fault): void {
    if (this.inForce.delete(fault)) for (const listener of this.listeners) listener.onLifted(fault)
  }
}
