// How the grid divides its room. Each row and each column has a weight, and only their ratios count.
import { useEffect, useState } from 'react'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { onUserNamespaceChange, persistenceManager } from '#state/persistence/PersistenceManager.ts'
import type { ChartLayout } from '#state/workspace/symbols/chartSlots.ts'

const STORAGE_KEY = 'chartGridFractions'
/** A divider leaves each neighbour this share of their joint size. */
const MIN_PAIR_SHARE = 1 / 5
/** No series of drags makes a track smaller than this, so a stored list that does is damaged. */
const MIN_STORED_SHARE = 0.02

export type Axis = 'rows' | 'cols'
export type Weights = readonly number[]

const log = createLogger('ChartGrid')

/** Returns the layout's weights, and the functions that change and that store those of one axis. */
export function useGridFractions(layout: ChartLayout) {
  const [stored, setStored] = useState<Record<string, unknown>>({})

  useEffect(() => {
    let newestRead = 0
    const read = () => {
      const thisRead = ++newestRead
      persistenceManager.load(STORAGE_KEY).then(
        (value) => thisRead === newestRead && setStored(isPlainRecord(value) ? value : {}),
        (error) => log.warn('The sizes of the charts could not be read.', error),
      )
    }
    read()
    return releaseAll(
      () => newestRead++,
      onUserNamespaceChange(read),
      eventBus.on('persistence:cloud-written', ({ key }) => (key ?? STORAGE_KEY) === STORAGE_KEY && read()),
    )
  }, [])

  const layoutKey = `${layout.rows}x${layout.cols}`
  const entry = stored[layoutKey]
  const weightsOf = (axis: Axis) => fittingWeights(isPlainRecord(entry) ? entry[axis] : undefined, layout[axis])
  const weights = { rows: weightsOf('rows'), cols: weightsOf('cols') }

  return {
    weights,
    setWeights: (axis: Axis, list: Weights): void =>
      setStored({ ...stored, [layoutKey]: { ...weights, [axis]: list } }),
    storeWeights: (axis: Axis, list: Weights): void =>
      void persistenceManager.persistEntries(STORAGE_KEY, { [layoutKey]: { [axis]: list } }),
  }
}

/** Returns the stored list if it has a usable weight for each track, and else equal weights. */
export function fittingWeights(stored: unknown, count: number): Weights {
  const isList =
    Array.isArray(stored) && stored.length === count && stored.every((weight) => isFiniteNumber(weight) && weight > 0)
  return isList && sharesOf(stored).every((share) => share >= MIN_STORED_SHARE) ? stored : Array<number>(count).fill(1)
}

/** Moves the divider behind track `index` by a share of the grid's length. The other tracks keep their size. */
export function moveDivider(weights: Weights, index: number, share: number): Weights {
  const [before = 1, after = 1] = weights.slice(index)
  const floor = (before + after) * MIN_PAIR_SHARE
  const delta = clamp(share * sumOf(weights), floor - before, after - floor)
  return weights.toSpliced(index, 2, before + delta, after - delta)
}

export function sharesOf(weights: Weights): number[] {
  return weights.map((weight) => weight / sumOf(weights))
}

export function sumOf(weights: Weights): number {
  return weights.reduce((sum, weight) => sum + weight, 0)
}
