// Whether the model reasons before it answers. Some services leave the choice to the user, others have settled it.
import type { AgentCapabilities } from '#packages/core/agent/AgentCapabilities.ts'

export type ThinkingMode = 'on' | 'off'

export const DEFAULT_THINKING_MODE: ThinkingMode = 'off'

export interface ThinkingControl {
  /** The user may choose. */
  enabled: boolean
  /** What the service has settled, when it says so. */
  fixed?: ThinkingMode
}

export function deriveThinkingControl({ thinking }: Pick<AgentCapabilities, 'thinking'>): ThinkingControl {
  if (thinking?.toggle === true) return { enabled: true }
  return isThinkingMode(thinking?.fixed) ? { enabled: false, fixed: thinking.fixed } : { enabled: false }
}

export function isThinkingOn({ enabled, fixed }: ThinkingControl, choice: ThinkingMode): boolean {
  return (enabled ? choice : fixed) === 'on'
}

export function isThinkingMode(value: unknown): value is ThinkingMode {
  return value === 'on' || value === 'off'
}
