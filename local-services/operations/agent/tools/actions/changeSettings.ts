/*
 * Turns a wish about theme, price colours or chart type into a list of setting operations, and
 * proposes that list without applying anything. The wish is compared with the client settings that
 * came with the request, and most values that are set already are left out. A call that names
 * nothing and a call that would change nothing are refused with different codes.
 */
import { z } from 'zod'
import { defineTool, ToolRefusal } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { SettingOp } from '#packages/core/agent/actions/memberActions.ts'
import { CHART_TYPES } from '#packages/core/chart/ChartSettings.ts'
import { THEME_IDS, type ThemeId } from '#packages/core/theme/ThemeConfig.ts'
import { PRICE_COLOR_PRESETS } from '#packages/core/theme/themes.ts'
import { quoteArg } from './chartTools.ts'

const colorArg = z.string().regex(/^#[\da-f]{6}$/i)

const args = z.object({
  quote: quoteArg,
  theme: z.enum(THEME_IDS).optional().describe('The "eye" themes are warm.'),
  brightness: z.enum(['dark', 'light']).optional().describe('In place of a theme: the other one of the present pair.'),
  priceColors: z
    .union([z.enum(['red_up', 'green_up']), z.object({ up: colorArg, down: colorArg })])
    .optional()
    .describe('The colours of rising and falling prices.'),
  chartType: z.enum(CHART_TYPES).optional().describe('How new charts are drawn.'),
})

/**
 * Lists the names for the refusal below. "quote" is left out because it isn't a setting.
 */
const SETTINGS = Object.keys(args.shape).filter((name) => name !== 'quote')

export const changeSettings = defineTool({
  purpose: 'Changes the theme, the colours of rising and falling prices, or how charts are drawn.',
  args,
  gives: undefined,
  hasOthersWords: false,
  run({ quote, theme, brightness, priceColors, chartType }: z.output<typeof args>, { request }) {
    const { theme: current = 'classic-dark', priceColors: colors, defaultChartType } = request.clientSettings ?? {}
    // A theme goes before a brightness. With "classic-dark" and the brightness "light", the
    // replacement gives "classic-light".
    const wanted = theme ?? (brightness && (current.replace(/dark|light/, brightness) as ThemeId))
    if (!wanted && !priceColors && !chartType) {
      throw new ToolRefusal('invalid_arguments', `Give what to set: ${SETTINGS.join(', ')}.`)
    }
    const ops: SettingOp[] = []
    if (wanted && wanted !== current) ops.push({ setting: 'theme', theme: wanted })
    // A preset is compared by name and then stored with its colours. Colours of the user's own
    // have no name to compare, so they are proposed even if they are the present ones.
    if (typeof priceColors === 'string' && priceColors !== colors?.preset) {
      ops.push({ setting: 'price_colors', priceColors: { ...PRICE_COLOR_PRESETS[priceColors], preset: priceColors } })
    } else if (typeof priceColors === 'object') ops.push({ setting: 'price_colors', priceColors })
    if (chartType && chartType !== defaultChartType) ops.push({ setting: 'default_chart_type', chartType })
    // Something was asked for, but each part of it is already so.
    if (ops.length === 0) throw new ToolRefusal('view_no_change', 'It is so already.')
    const settingsChange = { ops }
    return {
      data: { proposed: settingsChange },
      proposal: { type: 'settings_change', payload: { settingsChange }, quote },
    }
  },
})
