import type { IndicatorGroup } from '#packages/core/indicators/indicatorMeta.ts'

interface DefinitionPlot {
  id: string
  type: string
  title: string
  color: string
  width: number
}

export interface DefinitionInput {
  id: string
  name: string
  type: string
  defval: number | string
  min?: number
  max?: number
  step?: number
  tooltip?: string
}

/** An indicator described the way scripts are, so that both can be listed and searched together. */
export interface IndicatorDefinition {
  id: string
  name: string
  /** A second name for the search. */
  nameEn: string
  category: IndicatorGroup | 'custom'
  description: string
  overlay: boolean
  plots: DefinitionPlot[]
  inputs: DefinitionInput[]
  defaults: {
    styles: Record<string, Pick<DefinitionPlot, 'color' | 'width'>>
    inputs: Record<string, DefinitionInput['defval']>
  }
}

/** The definitions that a render worker knows, in the order of their first registration. */
export class IndicatorDefinitionRegistry {
  private readonly registry = new Map<string, IndicatorDefinition>()

  constructor(scriptDefinitions: readonly IndicatorDefinition[] = []) {
    for (const definition of scriptDefinitions) this.register(definition)
  }

  register(definition: IndicatorDefinition): void {
    this.registry.set(definition.id, definition)
  }

  get(id: string): IndicatorDefinition | undefined {
    return this.registry.get(id)
  }

  getAll(): IndicatorDefinition[] {
    return [...this.registry.values()]
  }

  getByCategory(category: IndicatorDefinition['category']): IndicatorDefinition[] {
    return this.getAll().filter((definition) => definition.category === category)
  }

  getOverlays(): IndicatorDefinition[] {
    return this.getAll().filter(({ overlay }) => overlay)
  }

  getSeparate(): IndicatorDefinition[] {
    return this.getAll().filter(({ overlay }) => !overlay)
  }

  /** The search ignores letter case, except in the display name. */
  search(query: string): IndicatorDefinition[] {
    const lowered = query.toLowerCase()
    return this.getAll().filter(
      ({ id, name, nameEn }) =>
        id.toLowerCase().includes(lowered) || name.includes(query) || nameEn.toLowerCase().includes(lowered),
    )
  }
}
