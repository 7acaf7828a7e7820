import { adaptiveScriptColor, resolveThemeRoleColor, type ColorUsage } from '#chart/engine/color/themeColors.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'

/**
 * Something that draws one layer. It reads theme, instrument and settings from the context at the moment it draws,
 * so nobody has to keep it informed, and it runs in a worker as it does on the page.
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
