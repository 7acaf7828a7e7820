import type { ComponentType } from 'react'
import type { TextScope } from '#app/i18n/catalog/catalogLoaders.ts'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'

/** A component whose code is not part of the first load. */
export interface Screen<Props = object> {
  Component: ComponentType<Props>
  /** Starts the load ahead of the first use. A failure is left for that use to show and to retry. */
  preload: () => void
  /** Starts the load and tells when it has ended, as `LazyComponent` does. */
  useIsReady: (isWanted: boolean) => boolean
}

/**
 * `loader` is a bare `() => import(…)`. The text of `labelKey` names the screen when its code cannot be loaded. A screen
 * that shows or loads by itself names the few texts that it needs.
 */
export function lazyScreen<Name extends string, Props extends object = object>(
  loader: () => Promise<Record<NoInfer<Name>, ComponentType<Props>>>,
  exportName: Name,
  labelKey: string,
  texts?: TextScope,
): Screen<Props> {
  const Lazy = lazyWithRetry<Record<string, ComponentType<Props>>, string>(
    loader,
    exportName,
    { displayKey: labelKey },
    { texts },
  )
  return { Component: Lazy, preload: Lazy.preload, useIsReady: Lazy.useIsReady }
}
