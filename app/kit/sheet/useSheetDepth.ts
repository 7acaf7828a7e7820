/*
 * Works out a sheet's depth from a shared list of the activation orders of open sheets.
 */
import { useLayoutEffect } from 'react'
import { create } from 'zustand'
import { useActivationOrder } from '#app/kit/focus/useActivationOrder.ts'

const useOpenSheets = create(() => ({ orders: [] as number[] }))

/** How many open sheets lie under this one. */
export function useSheetDepth(open: boolean): number {
  const order = useActivationOrder(open)
  useLayoutEffect(() => {
    if (!order) return undefined
    useOpenSheets.setState(({ orders }) => ({ orders: [...orders, order] }))
    return () => useOpenSheets.setState(({ orders }) => ({ orders: orders.filter((other) => other !== order) }))
  }, [order])
  // The comparison is strict, so a sheet does not count itself: among 2, 5 and 6, order 5 gets 1.
  return useOpenSheets(({ orders }) => orders.filter((other) => other < order).length)
}
