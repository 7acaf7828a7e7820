// A template also holds scripts and the resonance set-up. Their features provide them here when they start.
import { create } from 'zustand'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

export interface TemplateScripts {
  /** The catalogue ids of the scripts on the chart. */
  activeIds(): string[]
  has(id: string): boolean
  /** Installs an available script first. */
  activate(id: string): void
  deactivate(id: string): void
  refresh(): void
}

export interface TemplateResonance {
  /** `indicators` are the mounted ones, in their order. */
  read(): { enabled: boolean; threshold: number; indicators: readonly { type: string; enabled: boolean }[] }
  setEnabled(enabled: boolean): void
  setThreshold(threshold: number): void
  toggleIndicator(type: string): void
}

interface TemplateSources {
  /** Without it, every script of a template counts as missing. */
  scripts?: TemplateScripts
  resonance?: TemplateResonance
}

export const useTemplateSources = create<TemplateSources>(() => ({}))

onStartFresh(() => useTemplateSources.setState({}, true))

/** Call it again whenever what a source reads has changed, so that the badge compares anew. */
export function provideTemplateSources(sources: TemplateSources): void {
  useTemplateSources.setState(sources)
}
