import { useState, type ComponentType } from 'react'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'

/** A component whose code is not part of the first load. */
export interface Screen<Props = object> {
  Component: ComponentType<Props>
  /** Starts the load ahead of the first use. A failure is left for that use to show and to retry. */
  preload: () => void
}

/** `loader` is a bare `() => import(…)`. The text of `labelKey` names the screen when its code cannot be loaded. */
export function lazyScreen<Name extends string, Props extends object = object>(
  loader: () => Promise<Record<NoInfer<Name>, ComponentType<Props>>>,
  exportName: Name,
  labelKey: string,
): Screen<Props> {
  const Lazy = lazyWithRetry(loader, exportName, { displayKey: labelKey }) as ComponentType<Props>
  let preloaded: ComponentType<Props> | undefined
  let isPreloading = false

  function Component(props: Props) {
    // React holds back what has suspended for up to 300 ms, so a screen whose code is there must not suspend at all.
    const [Shown] = useState(() => preloaded ?? Lazy)
    return <Shown {...props} />
  }

  function preload(): void {
    if (isPreloading) return
    isPreloading = true
    importWithRecovery(loader).then(
      (module) => (preloaded = module[exportName]),
      () => (isPreloading = false),
    )
  }

  return { Component, preload }
}
