// A template also holds scripts. Their feature provides them here when it starts.
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'

interface TemplateScripts {
  /** The catalogue ids of the scripts on the chart. */
  activeIds(): string[]
  has(id: string): boolean
  /** Installs an available script first. */
  activate(id: string): void
  deactivate(id: string): void
  refresh(): void
}

interface TemplateSources {
  /** Without it, every script of a template counts as missing. */
  scripts?: TemplateScripts
}

export const useTemplateSources = create<TemplateSources>(() => ({}))

storeStartsFresh(useTemplateSources)

/** Call it again whenever what a source reads has changed, so that the badge compares anew. */
export function provideTemplateSources(sources: TemplateSources): void {
  useTemplateSources.setState(sources)
}
