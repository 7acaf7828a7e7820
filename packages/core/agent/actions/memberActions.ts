// What the agent can do for the signed-in user beside the charts: the payloads of these actions.
import type { ALERT_FREQUENCIES, AlertFrequency, ValueOperator } from '#packages/core/alerts/Alert.ts'
import type { IndicatorAlertSpec } from '#packages/core/alerts/indicatorAlertSpecs.ts'
import type { Fields } from '#packages/core/records/readFields.ts'
import type { TicketCategory } from '#packages/core/wire/support.ts'
import type { ReviewChange } from './ReviewChange.ts'

/** The field of each action that says what it does. An action has the one of its type. */
export interface MemberPayloads {
  alertProposal?: AlertProposal
  alertChange?: AlertChange
  watchlistChange?: WatchlistChange
  watchlistGroupChange?: WatchlistGroupChange
  watchlistReorder?: WatchlistReorder
  settingsChange?: SettingsChange
  notificationChange?: NotificationChange
  supportTicket?: SupportTicket
  templateManage?: TemplateManage
  drawingComposition?: DrawingCompositionChange
  reviewChange?: ReviewChange
}

/** A new alert, on a price or on an indicator. */
export type AlertProposal = AlertTarget & (PriceAlertCondition | IndicatorAlertCondition)

interface AlertTarget {
  instrumentId: string
  /** As the alert's own record names the instrument. */
  symbol: string
  displaySymbol: string
  name: string
  frequency: AlertFrequency
  /** Where its hits are told, beside the page itself. */
  channels: AlertChannel[]
}

interface PriceAlertCondition {
  condition: 'price_above' | 'price_below' | 'price_cross'
  operator: ValueOperator
  price: number
  indicator?: undefined
}

interface IndicatorAlertCondition extends IndicatorAlertSpec {
  price?: undefined
}

export type AlertChannel = 'email' | 'wechat' | 'webhook'

export const ALERT_CHANGES = [
  'pause',
  'resume',
  'rename',
  'set_threshold',
  'set_frequency',
  'restore_snapshot',
  'delete',
  'delete_by_symbol',
] as const

/** What becomes of alerts that the user has. */
export interface AlertChange {
  op: (typeof ALERT_CHANGES)[number]
  items: AlertChangeItem[]
}

export interface AlertChangeItem {
  alertId: string
  /** The rule's version when the answer was written. One that has changed since is left alone. */
  version: number
  name: string
  symbol: string
  /** What the rule waits for, as far as the page needs it for a sentence. */
  condition: { type: string; params: Fields }
  /** Whether it was running before a change that has been made. */
  wasActive?: boolean
  /** Whether it had told its one hit. */
  wasFired?: boolean
  fromValue?: number
  toValue?: number
  toName?: string
  fromFrequency?: string
  toFrequency?: (typeof ALERT_FREQUENCIES)[number]
  snapshotVersion?: number
  /** What an older version, or the alert at its new level, waits for. */
  toCondition?: AlertChangeItem['condition']
  snapshotCreatedAt?: string
}

export interface WatchlistChangeItem {
  instrumentId: string
  displaySymbol: string
  name: string
  /** The code under which the watchlist keeps it. */
  watchlistSymbol?: string
}

export interface WatchlistChange {
  op: 'add' | 'remove'
  items: WatchlistChangeItem[]
  /** The group that added instruments join. */
  groupId?: string
}

export const GROUP_CHANGES = ['create', 'rename', 'delete', 'move', 'clear'] as const

export interface WatchlistGroupChange {
  op: (typeof GROUP_CHANGES)[number]
  /** Those that join a new group, or move. */
  items?: WatchlistChangeItem[]
  /** "default" stands for the instruments in no group. */
  groupId?: string
  groupName?: string
  /** The name of a new group, or the new name. */
  name?: string
  /** Of a move. */
  direction?: 'in' | 'out'
  /** How many instruments the group held when the answer was written. */
  count?: number
}

export interface WatchlistReorder {
  items: WatchlistChangeItem[]
  position: 'first' | 'last'
}

export interface SettingsChange {
  ops: SettingOp[]
}

export type SettingOp =
  | { setting: 'theme'; theme: string }
  | { setting: 'price_colors'; priceColors: PriceColors }
  | { setting: 'default_chart_type'; chartType: string }

export interface PriceColors {
  up: string
  down: string
  preset?: 'red_up' | 'green_up'
}

export interface NotificationChange {
  /** "delete_read" removes all that have been read. */
  op: 'mark_read' | 'delete_read'
  /** Empty when all are meant. */
  items: { id: string; title: string; createdAt: string }[]
  /** How many there were when the answer was written. */
  count: number
  /** How many were changed. */
  appliedCount?: number
}

export interface SupportTicket {
  subject: string
  content: string
  category: TicketCategory
  /** The pictures that go with it, as the upload service has named them. */
  objectKeys: string[]
}

export interface TemplateManage {
  op: 'save' | 'update' | 'rename' | 'delete'
  /** As a question names the template. */
  templateId?: string
  templateName?: string
  /** The name of a new template, or the new name. */
  name?: string
}

export interface DrawingCompositionChange {
  op: 'save' | 'apply' | 'rename' | 'delete'
  /** Of a set that is saved from a chart or laid onto it. */
  chartId?: string
  instrumentId?: string
  compositionId?: string
  compositionName?: string
  /** The name of a new set, or the new name. */
  name?: string
  /** The drawings that a new set is made of. Without them: all that the user has drawn on the chart. */
  drawingIds?: string[]
  drawingCount: number
}
