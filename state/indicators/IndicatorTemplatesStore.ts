/*
 * Keeps the user's named indicator sets in a persisted store, together with the id of the active
 * one. Actions that take a name trim it, check it and report a refusal as a result value instead
 * of throwing. Updating and renaming share one path, `replace`, which checks first and then swaps
 * a single entry. Whatever comes back from storage passes through `readStored`, both when
 * migrating and when merging, so the state holds only readable templates and an active id that
 * belongs to one of them.
 */
import { create } from 'zustand'
import { persist } from 'zustand/middleware'
import { isDetachedChartWindow } from '#app/platform/bridge/desktopBridge.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { registerUserStore, userStoreOptions } from '#state/persistence/userStores.ts'
import {
  INDICATOR_TEMPLATE_VERSION,
  isValidTemplateName,
  normalizeTemplateContent,
  readIndicatorTemplates,
  type IndicatorTemplate,
  type IndicatorTemplateContent,
} from './IndicatorTemplate.ts'

export type TemplateError = 'invalid_name' | 'duplicate_name' | 'empty_indicators' | 'not_found'
export type TemplateResult = { success: true; id: string } | { success: false; error: TemplateError }

interface StoredTemplates {
  /** The templates, newest first. */
  templates: IndicatorTemplate[]
  /** The one that was last saved or applied. */
  activeTemplateId: string | null
}

interface IndicatorTemplatesState extends StoredTemplates {
  saveTemplate: (name: string, content: Partial<IndicatorTemplateContent>) => TemplateResult
  updateTemplate: (id: string, changed: Partial<IndicatorTemplateContent> & { name: string }) => TemplateResult
  renameTemplate: (id: string, name: string) => TemplateResult
  deleteTemplate: (id: string) => void
  /** When a timeframe of the user's own comes or goes, the saved indicators follow as those on the charts do. */
  changeIndicators: (change: (indicators: IndicatorConfig[]) => IndicatorConfig[]) => void
  /** An id that no template has changes nothing. */
  setActiveTemplateId: (id: string | null) => void
  getTemplateById: (id: string) => IndicatorTemplate | null
  resetAll: () => void
}

/** The saved sets of indicators. They follow the account. */
export const IndicatorTemplatesStore = create<IndicatorTemplatesState>()(
  persist(
    (set, get) => {
      // Compares exactly, so names that differ only in case count as different.
      const isTaken = (name: string) => get().templates.some((template) => template.name === name)

      // Shared by update and rename; `name` must be trimmed already. The checks run in a fixed
      // order, so a bad name is reported even when the id is unknown too.
      function replace(
        id: string,
        name: string,
        change: (old: IndicatorTemplate) => IndicatorTemplate,
      ): TemplateResult {
        const old = get().getTemplateById(id)
        if (!isValidTemplateName(name)) return failure('invalid_name')
        if (!old) return failure('not_found')
        // A template may keep its own name. Without the first condition, updating one under an
        // unchanged name would fail as a duplicate of itself.
        if (name !== old.name && isTaken(name)) return failure('duplicate_name')
        const changed = change(old)
        // `change` returns the old object itself to say that nothing is different. The store is
        // then left alone, and the result is still a success.
        if (changed !== old) set({ templates: get().templates.map((other) => (other === old ? changed : other)) })
        return { success: true, id }
      }

      return {
        templates: [],
        activeTemplateId: null,

        saveTemplate(typedName, content) {
          const name = typedName.trim()
          if (!isValidTemplateName(name)) return failure('invalid_name')
          if (isTaken(name)) return failure('duplicate_name')
          const now = Date.now()
          const id = `template_${now}_${Math.random().toString(36).slice(2, 8)}`
          const saved = buildTemplate({ id, name, createdAt: now }, content, now)
          // Counted after normalizing, so entries that were dropped as unreadable don't make a
          // template count as filled. A set of scripts alone is enough.
          if (saved.indicators.length + saved.scriptCatalogIds.length === 0) return failure('empty_indicators')
          set({ templates: [saved, ...get().templates], activeTemplateId: id })
          return { success: true, id }
        },
        updateTemplate(id, content) {
          const name = content.name.trim()
          // Only the id and the creation time come from the old template. Content that the caller
          // leaves out is not carried over from it.
          return replace(id, name, ({ createdAt }) => buildTemplate({ id, name, createdAt }, content, Date.now()))
        },
        renameTemplate(id, typedName) {
          const name = typedName.trim()
          return replace(id, name, (old) => (name === old.name ? old : { ...old, name, updatedAt: Date.now() }))
        },
        deleteTemplate(id) {
          const { templates, activeTemplateId, getTemplateById } = get()
          if (!getTemplateById(id)) return
          set({
            templates: templates.filter((other) => other.id !== id),
            activeTemplateId: activeTemplateId === id ? null : activeTemplateId,
          })
        },
        // `change` must return the very list it was given when it has nothing to alter, because
        // identity decides here. Templates it leaves alone keep their objects, and if that goes
        // for all of them, nothing is set. `updatedAt` stays as it was.
        changeIndicators(change) {
          const { templates } = get()
          const changed = templates.map((template) => {
            const indicators = change(template.indicators)
            return indicators === template.indicators ? template : { ...template, indicators }
          })
          if (changed.some((template, index) => template !== templates[index])) set({ templates: changed })
        },
        setActiveTemplateId(id) {
          if (id !== get().activeTemplateId && (id === null || get().getTemplateById(id))) set({ activeTemplateId: id })
        },
        getTemplateById: (id) => get().templates.find((template) => template.id === id) ?? null,
        resetAll: () => set({ templates: [], activeTemplateId: null }),
      }
    },
    {
      ...userStoreOptions<StoredTemplates>('indicator-templates-storage'),
      version: 1,
      partialize: ({ templates, activeTemplateId }) => ({ templates, activeTemplateId }),
      migrate: readStored,
      // In a chart window that holds templates already, the stored list still replaces its own,
      // but its active id stays. Reading the pair again turns that id into null if its template is
      // no longer in the list.
      merge: (stored, state) => {
        const read = readStored(stored)
        // A chart window begins with the main window's indicators, and from then on has its own.
        const hasOwn = isDetachedChartWindow() && state.templates.length > 0
        return { ...state, ...(hasOwn ? readStored({ ...read, activeTemplateId: state.activeTemplateId }) : read) }
      },
    },
  ),
)

registerUserStore(IndicatorTemplatesStore)

/**
 * Normalizing copies the content, so later changes to the caller's objects don't reach the
 * template. It also returns content fields only, so the `name` that an update passes along in
 * `content` can't replace the trimmed one.
 */
function buildTemplate(
  identity: Pick<IndicatorTemplate, 'id' | 'name' | 'createdAt'>,
  content: Partial<IndicatorTemplateContent>,
  updatedAt: number,
): IndicatorTemplate {
  return { ...identity, updatedAt, ...normalizeTemplateContent(content), version: INDICATOR_TEMPLATE_VERSION }
}

/**
 * The active id survives only if its template was readable; otherwise it becomes null.
 */
function readStored(stored: unknown): StoredTemplates {
  const fields = fieldsOf(stored)
  const templates = readIndicatorTemplates(fields['templates'])
  return { templates, activeTemplateId: templates.find(({ id }) => id === fields['activeTemplateId'])?.id ?? null }
}

function failure(error: TemplateError): TemplateResult {
  return { success: false, error }
}
