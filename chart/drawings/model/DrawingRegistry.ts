/*
 * Keeps, under a type string, the factory that builds a drawing and optionally its name and
 * category. Registration fills both maps, and the lookups only read them. A type registered
 * without a meta can be created, but appears in no category.
 */
import type { DrawingObject } from './DrawingObject.ts'

export type DrawingFactory = () => DrawingObject

export interface DrawingTypeMeta {
  category: string
  name: string
}

/** Knows how to make a new, empty drawing of each type. Lists are in the order of registration. */
export class DrawingRegistry {
  private readonly factories = new Map<string, DrawingFactory>()
  private readonly metas = new Map<string, DrawingTypeMeta>()

  get size(): number {
    return this.factories.size
  }

  register(type: string, factory: DrawingFactory, meta?: DrawingTypeMeta): void {
    // Registering a type again replaces its factory but keeps its place in the order; without a
    // new meta, the earlier one stays.
    this.factories.set(type, factory)
    if (meta) this.metas.set(type, meta)
  }

  create(type: string): DrawingObject | null {
    return this.factories.get(type)?.() ?? null
  }

  has(type: string): boolean {
    return this.factories.has(type)
  }

  getRegisteredTypes(): string[] {
    return [...this.factories.keys()]
  }

  getMeta(type: string): DrawingTypeMeta | undefined {
    return this.metas.get(type)
  }

  getByCategory(category: string): string[] {
    return [...this.metas].filter(([, meta]) => meta.category === category).map(([type]) => type)
  }

  getCategories(): string[] {
    // The set keeps the first occurrence of each category, and the filter drops empty ones.
    return [...new Set([...this.metas.values()].map(({ category }) => category))].filter(Boolean)
  }
}

export const drawingRegistry = new DrawingRegistry()
