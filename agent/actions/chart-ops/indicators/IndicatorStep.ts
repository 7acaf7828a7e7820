import type { IndicatorConfig, IndicatorParams, IndicatorStyle } from '#packages/core/indicators/IndicatorConfig.ts'

/** Null stands for a field that the indicator doesn't have. */
export interface IndicatorView {
  visible: boolean
  visibleTimeframes: string[] | null
  source: string | null
}

/**
 * What takes one change of an indicator back. `set` is what the agent has left: where it is something else by now, the
 * user has chosen that, and it stays.
 */
export type IndicatorStep =
  | { kind: 'remove_builtin'; type: string; layerId: string; set: IndicatorConfig }
  | { kind: 'hide_builtin'; type: string; instanceId: string }
  | { kind: 'params_builtin'; type: string; instanceId: string; params: IndicatorParams; set: IndicatorParams }
  | { kind: 'style_builtin'; type: string; instanceId: string; style: IndicatorStyle; set: IndicatorStyle }
  | ({ kind: 'view_builtin'; type: string; instanceId: string; set: IndicatorView } & IndicatorView)
  /** `position` is the indicator's place in the list, and `count` how many of its type there were. Older steps lack it. */
  | { kind: 'restore_builtin'; config: IndicatorConfig; instanceId: string; position: number; count?: number }
  | { kind: 'script_visible'; indicatorId: string; visible: boolean }
  | { kind: 'deactivate_catalog'; indicatorId: string }
  /** `visible` is missing in older steps, and for a script that was shown. */
  | { kind: 'activate_catalog'; indicatorId: string; visible?: boolean }
  | { kind: 'activate_script'; id: string; visible?: boolean }

export interface IndicatorChange {
  instanceIds: string[]
  undo: IndicatorStep[]
}
