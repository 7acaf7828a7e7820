import { use, useEffect, type ComponentProps, type ComponentType, type ElementType, type ReactNode } from 'react'
import { create } from 'zustand'
import { loadTexts } from '#app/i18n/i18n.ts'
import type { TextScope } from '#app/i18n/catalog/catalogLoaders.ts'
import { importWithRecovery, UnrecoverableImportError } from '#app/platform/importWithRecovery.ts'
import { isOffline } from '#services/http/reachability.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { failedStylesheets, reloadFailedStylesheets } from './failedStylesheets.ts'
import { LazyLoadErrorScreen, type LazyLabel, type RetryCause } from './LazyLoadErrorScreen.tsx'
import { isStaleDevModule, loadWithRetries, type LoadOutcome } from './loadWithRetries.ts'

export interface LazyComponent<Props> {
  (props: Props): ReactNode
  /** Starts the load ahead of the first use. A failure is left for that use to show and to retry. */
  preload: () => void
  /**
   * Starts the load and tells when it has ended, well or not. React holds back what has suspended for up to 300 ms, and
   * for as long as anything else changes, which beside busy charts may be for ever. Whoever shows the component only from
   * then on, as `LateBoundary` does, isn't held up.
   */
  useIsReady: (isWanted: boolean) => boolean
}

/** A component that may be a `LazyComponent`, for those who can't know. Show it in a `LateBoundary`. */
export type LateComponent<Props = object> = ComponentType<Props> & Partial<Pick<LazyComponent<Props>, 'useIsReady'>>

interface LazyOptions {
  retries?: number
  /** The texts that the component waits for. What the page shows early needs few, which `locales/` lists. */
  texts?: TextScope
}

/**
 * A component whose code loads when it is first shown, with the texts that the page doesn't have yet. It suspends
 * meanwhile; a load that keeps failing ends in a retry screen, never in a thrown error. `loader` is a bare
 * `() => import(…)`.
 */
export function lazyWithRetry<Module extends Record<Name, ElementType>, Name extends keyof Module & string>(
  loader: () => Promise<Module>,
  exportName: Name,
  label: LazyLabel,
  { retries = 3, texts }: LazyOptions = {},
): LazyComponent<ComponentProps<Module[Name]>> {
  // Shared by all instances: one load serves them, and one retry brings them all back.
  const useAttempt = create(() => 0)
  const useHasEnded = create(() => false)
  let load: Promise<LoadOutcome<ElementType>> | undefined
  let preloaded: LoadOutcome<ElementType> | undefined
  let isPreloading = false
  let othersStylesheets: ReadonlySet<string> | undefined

  const returnRetry = new ReturnRetry(() => retry(useAttempt.getState(), 'connection'))

  async function tryOnce(): Promise<ElementType> {
    // A stylesheet that failed before this screen's first try is another screen's, and must not take this one with it.
    othersStylesheets ??= failedStylesheets()
    await reloadFailedStylesheets(othersStylesheets)
    const [component] = await Promise.all([loadComponent(loader, exportName), loadTexts(texts)])
    return component
  }

  async function start(cause?: RetryCause) {
    const outcome = await loadWithRetries(tryOnce, {
      tag: exportName,
      retries,
      // Without a network the user need not wait for the retries: the load begins anew when it is back.
      isHopeless: (failure) =>
        isOffline() || (cause === 'click' && failure instanceof UnrecoverableImportError) || isStaleDevModule(failure),
    })
    if (!outcome.ok) returnRetry.wait()
    return outcome
  }
  const currentLoad = () => (load ??= start())

  function retry(failedAttempt: number, cause: RetryCause): void {
    if (useAttempt.getState() !== failedAttempt) return
    // Whatever has caused this try, a second one would load the screen again over what is typed in it by then.
    if (cause === 'click') returnRetry.reset()
    else returnRetry.clear()
    load = start(cause)
    // The page reloads only after the user's click, because a reload discards their unfinished work.
    if (cause === 'click') void load.then(reloadIfUnrecoverable)
    useAttempt.setState(failedAttempt + 1)
  }

  function preload(): void {
    if (isPreloading) return
    isPreloading = true
    tryOnce()
      .then(
        (value) => (preloaded = { ok: true, value }),
        () => (isPreloading = false),
      )
      .finally(() => useHasEnded.setState(true))
  }

  function useIsReady(isWanted: boolean): boolean {
    const hasEnded = useHasEnded()
    useEffect(() => {
      if (isWanted && !hasEnded) preload()
    }, [isWanted, hasEnded])
    return hasEnded
  }

  function LazyComponent(props: ComponentProps<Module[Name]>) {
    const attempt = useAttempt()
    const outcome = preloaded && !load ? preloaded : use(currentLoad())
    if (!outcome.ok) return <LazyLoadErrorScreen label={label} onRetry={(cause) => retry(attempt, cause)} />
    return <outcome.value {...props} />
  }
  return Object.assign(LazyComponent, { preload, useIsReady })
}

async function loadComponent<Name extends string>(
  loader: () => Promise<Record<Name, ElementType>>,
  exportName: Name,
): Promise<ElementType> {
  const component = (await importWithRecovery(loader))[exportName]
  // Where the bundler merged the module into a shared file, a copy of that file has other export names.
  if (!component) throw new UnrecoverableImportError(`The loaded file has no export ${exportName}`)
  return component
}

/** Where work is unsaved, the browser asks first. */
function reloadIfUnrecoverable(outcome: LoadOutcome<unknown>): void {
  if (!outcome.ok && outcome.failure instanceof UnrecoverableImportError) location.reload()
}
