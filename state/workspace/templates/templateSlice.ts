import type { SliceAccess } from '#state/workspace/AppState.ts'
import { chanLunParamsFor } from '#state/workspace/charts/indicatorSlice.ts'
import {
  chartTemplateFallbacks,
  normalizeChartTemplate,
  readTemplateFile,
  type ChartTemplate,
} from './ChartTemplate.ts'

export interface TemplateSlice {
  chartTemplates: ChartTemplate[]
  defaultTemplateId: string | null
  themeTemplates: unknown[]

  /** The caller checks the name. */
  saveChartTemplate: (name: string) => void
  /** This is no step of the undo history. */
  loadChartTemplate: (id: string) => void
  /** Adds the template of a file to the list, without applying it. The error is a text for the user. */
  importChartTemplate: (fileText: string) => { success: true } | { success: false; error: string }
}

/** The store never changes a list or a record in place, so workspace and template can share them. */
export function createTemplateSlice({ get, save }: SliceAccess): TemplateSlice {
  const append = (template: ChartTemplate) => save({ chartTemplates: [...get().chartTemplates, template] })

  return {
    chartTemplates: [],
    defaultTemplateId: null,
    themeTemplates: [],

    saveChartTemplate(name) {
      const { indicators, chartSettings } = get()
      append(normalizeChartTemplate({ name, indicators, chartSettings }, chartTemplateFallbacks(get())))
    },

    loadChartTemplate(id) {
      const state = get()
      const template = state.chartTemplates.find((candidate) => candidate.id === id)
      if (!template) return
      const { indicators, panels, layout, customTimeframes } = template
      const { dblClickTogglesIndicators } = state.chartSettings
      save(
        {
          indicators,
          chanLunParams: chanLunParamsFor(indicators, state.chanLunParams),
          chartSettings: { ...template.chartSettings, dblClickTogglesIndicators },
          panels,
          chartLayout: layout,
          activeChartIndex: 0,
          customTimeframes,
        },
        { chartTransientOverrides: {} },
      )
      state.reconcileChartSessions()
    },

    importChartTemplate(fileText) {
      const result = readTemplateFile(fileText, chartTemplateFallbacks(get()))
      if (!result.success) return result
      append(result.template)
      return { success: true }
    },
  }
}
