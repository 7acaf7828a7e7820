import { adaptiveScriptColor, resolveThemeRoleColor, type ColorUsage } from '#chart/engine/color/themeColors.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'

/**
 * The base class of everything that draws one layer. A pass reads theme, instrument and settings from the context when
 * it draws, so it needs no change notifications, and it runs the same in a worker as on the page.
 */
export abstract class RenderPass {
  constructor(protected context: PassContext) {}

  updateContext(context: PassContext): void {
    this.context = context
  }

  protected resolveThemeRoleColor(color: string, role?: string): string {
    return resolveThemeRoleColor(this.context.theme, color, role)
  }

  protected adaptiveScriptColor(color: string, usage?: ColorUsage): string {
    return adaptiveScriptColor(this.context.theme, color, usage)
  }
}
