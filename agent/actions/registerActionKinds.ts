// Every kind of action that this page can carry out. A kind joins by a call here and its own folder.
import {
  AlarmClock,
  ArrowUpDown,
  ChartCandlestick,
  ChartNoAxesCombined,
  Download,
  FileCode,
  Folder,
  LayoutTemplate,
  LifeBuoy,
  MailCheck,
  NotebookPen,
  PencilLine,
  Play,
  Save,
  Settings2,
  Shapes,
  Star,
} from 'lucide-react'
import { firstText, toolStepStateLabel } from '#agent/answers/turns/toolProgress.ts'
import { t } from '#app/i18n/i18n.ts'
import { useTemplateSources } from '#features/indicators/templates/templateSources.ts'
import { askForNotifications } from '#features/alerts/delivery/notificationPermission.ts'
import { isActionChartLoading } from './chart-ops/actionChart.ts'
import { ChartActionCard } from './chart-ops/cards/ChartOpsCard.tsx'
import { chartOpsSummary } from './chart-ops/cards/describeChartOp.ts'
import { chartOpReason } from './chart-ops/cards/chartOpTexts.ts'
import {
  cancelChartOps,
  chartOpsView,
  executeChartOps,
  isAboutBars,
  markChartOpsFresh,
  resumeChartOps,
  undoChartOps,
} from './chart-ops/chartOps.ts'
import { drawingEditSummary } from './drawing-edits/describeDrawingEdit.ts'
import { inspectUserDrawingEdit, userDrawingEditKit } from './drawing-edits/userDrawingEdit.ts'
import { UserDrawingEditCard } from './drawing-edits/UserDrawingEditCard.tsx'
import { AlertChangeCard, ChangedAlerts } from './alerts/AlertChangeCard.tsx'
import { alertChangeSummary, alertProposalSummary } from './alerts/alertTexts.ts'
import { AlertTelling, PriceAlertProposalCard } from './alerts/PriceAlertProposalCard.tsx'
import { serverKind } from './alerts/serverActions.ts'
import { kindOfKit } from './journal/createJournaledActionKit.ts'
import { ChangedNotices, NotificationChangeCard, SupportTicketCard, TicketText } from './messages/MessageCards.tsx'
import { notificationSummary, ticketSummary } from './messages/messageTexts.ts'
import { reviewChangeKit, reviewSummary } from './review/reviewChange.ts'
import { ReviewChangeCard, ReviewRows } from './review/ReviewChangeCard.tsx'
import { drawingCompositionKit } from './saved-sets/drawingComposition.ts'
import { DrawingCompositionCard, TemplateManageCard } from './saved-sets/SavedSetCards.tsx'
import { compositionSummary, templateSummary } from './saved-sets/savedSetTexts.ts'
import { templateManageKit } from './saved-sets/templateManage.ts'
import { SettingsChangeCard } from './settings/SettingsChangeCard.tsx'
import { settingsChangeKit } from './settings/settingsChange.ts'
import { settingsChangeSummary } from './settings/settingTexts.ts'
import { watchlistGroupKit } from './watchlist/groupChange.ts'
import { watchlistReorderKit } from './watchlist/reorder.ts'
import {
  ChangedInstruments,
  WatchlistChangeCard,
  WatchlistGroupChangeCard,
  WatchlistReorderCard,
} from './watchlist/WatchlistCards.tsx'
import { watchlistChangeKit } from './watchlist/watchlistChange.ts'
import { watchlistChangeSummary, watchlistGroupSummary, watchlistReorderSummary } from './watchlist/watchlistTexts.ts'
import { registerActionKind } from './kinds/actionKinds.ts'
import { communityInstallKit } from './scripts/library/communityInstall.ts'
import { CommunityInstallCard, ScriptAuthor } from './scripts/library/CommunityInstallCard.tsx'
import { scriptManageKit } from './scripts/library/scriptManage.ts'
import { ManagedScripts, ScriptManageCard } from './scripts/library/ScriptManageCard.tsx'
import { pineRunKit } from './scripts/drafts/pineRun.ts'
import { PineRunCard } from './scripts/drafts/PineRunCard.tsx'
import { scriptSaveKit } from './scripts/library/scriptSave.ts'
import { ScriptSaveCard } from './scripts/library/ScriptSaveCard.tsx'
import { scriptRunKit } from './scripts/runs/scriptRun.ts'
import { ScriptRunCard } from './scripts/runs/ScriptRunCard.tsx'
import {
  communityInstallSummary,
  pineRunSummary,
  scriptManageSummary,
  scriptRunSummary,
  scriptSaveSummary,
} from './scripts/scriptTexts.ts'
import {
  cancelSymbolSwitch,
  executeSymbolSwitch,
  inspectSymbolSwitch,
  markSymbolSwitchFresh,
  resumeSymbolSwitch,
  symbolSwitchSummary,
  undoSymbolSwitch,
} from './symbol-switch/symbolSwitch.ts'
import { SymbolSwitchCard } from './symbol-switch/SymbolSwitchCard.tsx'

// This kind and switch_symbol write out their executor here. The others spread in what kindOfKit
// or serverKind returns.
registerActionKind('chart_ops', {
  status: 'chart_ops',
  statusLabelKey: 'chartAgent.actionStatus.kind.chartOps',
  icon: ChartNoAxesCombined,
  summary: chartOpsSummary,
  tools: [
    'draw_on_chart',
    'erase_chart_drawings',
    'set_chart_indicator',
    'annotate_indicator',
    'set_research_tool',
    'set_chart_view',
    'set_workspace',
    'control_replay',
    'apply_indicator_template',
  ],
  // Nine tools share this kind, so its failure texts are looked up by the reason alone and not
  // under the name of one tool.
  reasonText: (reason) => chartOpReason(t, reason),
  needsContext: true,
  autoExecutable: () => true,
  // Answered apart from autoExecutable: an action with requiresConfirmation set gives true here
  // although autoExecutable is true for it as well.
  waitsForClick: ({ requiresConfirmation }) => requiresConfirmation,
  // A missing list and an empty one both count as 0 operations and give no card.
  cardPresent: ({ action }) => (action?.chartOps?.length ?? 0) > 0,
  inspect: chartOpsView,
  // One operation about bars is enough to hold back the whole action while its chart loads; an
  // action without such an operation doesn't wait. The comparison with true turns the undefined of
  // a turn without an action into a plain false.
  waits: (turn) => turn.action?.chartOps?.some(isAboutBars) === true && isActionChartLoading(turn),
  executor: {
    registerFresh: markChartOpsFresh,
    execute: executeChartOps,
    // undo, resume and cancel take the bare signal, so it is unwrapped for them. execute and
    // registerFresh are handed over as they are and receive their arguments unchanged.
    undo: (turn, { signal }) => undoChartOps(turn, signal),
    resume: (turn, { signal }) => resumeChartOps(turn, signal),
    cancel: (turn, { signal }) => cancelChartOps(turn, signal),
    failureKey: 'chartAgent.journal.failed',
  },
  Card: ChartActionCard,
})

registerActionKind('switch_symbol', {
  status: 'switch_symbol',
  statusLabelKey: 'chartAgent.actionStatus.kind.symbolSwitch',
  icon: ChartCandlestick,
  summary: symbolSwitchSummary,
  tools: ['switch_chart_symbol'],
  reasonText: (reason) => toolStepStateLabel('switch_chart_symbol', 'failed', reason),
  needsContext: true,
  autoExecutable: () => true,
  waitsForClick: ({ requiresConfirmation }) => requiresConfirmation,
  cardPresent: ({ action }) => action?.symbolSwitch !== undefined,
  inspect: inspectSymbolSwitch,
  executor: {
    registerFresh: markSymbolSwitchFresh,
    // Here execute takes the bare signal too, so passing executeSymbolSwitch directly, as
    // chart_ops does with its own function, would hand it the whole context object.
    execute: (turn, { signal }) => executeSymbolSwitch(turn, signal),
    undo: (turn, { signal }) => undoSymbolSwitch(turn, signal),
    resume: (turn, { signal }) => resumeSymbolSwitch(turn, signal),
    cancel: (turn, { signal }) => cancelSymbolSwitch(turn, signal),
    failureKey: 'chartAgent.journal.failed',
  },
  Card: SymbolSwitchCard,
})

// The spread stands in the middle here, and its place matters because a later key wins. inspect
// and waits below it replace what the kit may bring, whereas a key of the same name in the kit
// would replace the summary, reasonText or warning above it.
registerActionKind('user_drawing_edit', {
  status: 'user_drawing_edit',
  statusLabelKey: 'chartAgent.memberActions.kind.drawingEdit',
  icon: PencilLine,
  summary: drawingEditSummary,
  tools: ['edit_member_drawings'],
  reasonText: (reason) => toolStepStateLabel('edit_member_drawings', 'failed', reason),
  // Gives a text in each case. Only a truthy `bulk` picks the bulk note; an action without
  // userDrawingEdit gets the other one.
  warning: ({ userDrawingEdit }) =>
    t(`chartAgent.${userDrawingEdit?.bulk ? 'memberManage.drawing.bulk' : 'memberActions.drawing'}.note`),
  ...kindOfKit(userDrawingEditKit),
  needsContext: true,
  inspect: inspectUserDrawingEdit,
  waits: isActionChartLoading,
  Card: UserDrawingEditCard,
})

// askForNotifications hangs on the confirming click because browsers may refuse to show a
// permission prompt that no user gesture has set off. Moving it to a later step could lose the
// prompt.
registerActionKind('create_price_alert', {
  ...serverKind('create_price_alert', () => true),
  status: 'create_price_alert',
  statusLabelKey: 'chartAgent.actionStatus.kind.priceAlert',
  icon: AlarmClock,
  summary: alertProposalSummary,
  tools: ['create_price_alert'],
  reasonText: (reason) => toolStepStateLabel('create_price_alert', 'failed', reason),
  onConfirmClick: askForNotifications,
  Details: AlertTelling,
  Card: PriceAlertProposalCard,
})

registerActionKind('alert_change', {
  ...serverKind('alert_change', () => true),
  status: 'alert_change',
  statusLabelKey: 'chartAgent.memberActions.kind.alert',
  icon: AlarmClock,
  summary: alertChangeSummary,
  tools: ['manage_alert'],
  reasonText: (reason) => toolStepStateLabel('manage_alert', 'failed', reason),
  // Matches by prefix, so an operation whose name starts with 'delete' gets the note, even one
  // that is added later. Without alertChange the optional chain ends early and there is no note.
  warning: ({ alertChange }) => alertChange?.op.startsWith('delete') && t('chartAgent.memberActions.alert.deleteNote'),
  Details: ChangedAlerts,
  Card: AlertChangeCard,
})

// With the spread first, the keys below it win over the same keys from the kit. Moving the spread
// down would turn that round.
registerActionKind('watchlist_change', {
  ...kindOfKit(watchlistChangeKit),
  status: 'watchlist_change',
  statusLabelKey: 'chartAgent.memberActions.kind.watchlist',
  icon: Star,
  summary: watchlistChangeSummary,
  tools: ['change_watchlist'],
  reasonText: (reason) => toolStepStateLabel('change_watchlist', 'failed', reason),
  Details: ChangedInstruments,
  Card: WatchlistChangeCard,
})

registerActionKind('watchlist_group_change', {
  ...kindOfKit(watchlistGroupKit),
  status: 'watchlist_group_change',
  statusLabelKey: 'chartAgent.memberActions.kind.watchlistGroup',
  icon: Folder,
  summary: watchlistGroupSummary,
  tools: ['manage_watchlist_group'],
  reasonText: (reason) => toolStepStateLabel('manage_watchlist_group', 'failed', reason),
  // The defaults stand in for a missing change: op 'create' with count 0, which needs no warning.
  // A delete with count 3 gives the note with 3 filled in, a delete with count 0 gives false. `op`
  // is part of the text key, so a further operation in this condition needs a text named after it.
  warning({ watchlistGroupChange: { op = 'create', count = 0 } = {} }) {
    return (
      (op === 'delete' || op === 'clear') &&
      count > 0 &&
      t(`chartAgent.memberActions.watchlistGroup.note.${op}`, { count })
    )
  },
  Details: ChangedInstruments,
  Card: WatchlistGroupChangeCard,
})

registerActionKind('watchlist_reorder', {
  ...kindOfKit(watchlistReorderKit),
  status: 'watchlist_reorder',
  statusLabelKey: 'chartAgent.memberActions.kind.watchlistReorder',
  icon: ArrowUpDown,
  summary: watchlistReorderSummary,
  tools: ['reorder_watchlist'],
  reasonText: (reason) => toolStepStateLabel('reorder_watchlist', 'failed', reason),
  Details: ChangedInstruments,
  Card: WatchlistReorderCard,
})

// Sets no warning, waits or Details of its own, so whatever the kit brings for these stays in
// force.
registerActionKind('settings_change', {
  ...kindOfKit(settingsChangeKit),
  status: 'settings_change',
  statusLabelKey: 'chartAgent.memberManage.kind.settings',
  icon: Settings2,
  summary: settingsChangeSummary,
  tools: ['change_settings'],
  reasonText: (reason) => toolStepStateLabel('change_settings', 'failed', reason),
  Card: SettingsChangeCard,
})

// A missing `undoable` counts as true; only an explicit false switches it off. In the same place
// the two alert kinds pass a constant true and support_ticket a constant false.
registerActionKind('notification_change', {
  ...serverKind('notification_change', ({ undoable }) => undoable !== false),
  status: 'notification_change',
  statusLabelKey: 'chartAgent.notificationCard.kind',
  icon: MailCheck,
  summary: notificationSummary,
  tools: ['manage_notification'],
  reasonText: (reason) => toolStepStateLabel('manage_notification', 'failed', reason),
  warning: ({ notificationChange }) =>
    notificationChange?.op === 'delete_read' && t('chartAgent.notificationCard.deleteNote'),
  Details: ChangedNotices,
  Card: NotificationChangeCard,
})

registerActionKind('support_ticket', {
  ...serverKind('support_ticket', () => false),
  status: 'support_ticket',
  statusLabelKey: 'chartAgent.memberActions.kind.ticket',
  icon: LifeBuoy,
  summary: ticketSummary,
  tools: ['submit_support_ticket'],
  reasonText: (reason) => toolStepStateLabel('submit_support_ticket', 'failed', reason),
  warning: () => t('chartAgent.memberActions.ticket.note'),
  Details: TicketText,
  Card: SupportTicketCard,
})

// waits reads the store with getState(), a snapshot that subscribes to nothing, so it has to be
// asked again after the scripts have arrived. It tests for a falsy value, so a loaded but empty
// list counts as loaded. Operations other than save and update don't wait at all.
registerActionKind('template_manage', {
  ...kindOfKit(templateManageKit),
  status: 'template_manage',
  statusLabelKey: 'chartAgent.memberManage.kind.template',
  icon: LayoutTemplate,
  summary: templateSummary,
  tools: ['manage_template'],
  reasonText: (reason) => toolStepStateLabel('manage_template', 'failed', reason),
  // A missing change is read as 'save', which has no note. The two operations named here form the
  // text keys updateNote and deleteNote, so the condition and the texts have to grow together.
  warning({ templateManage: { op } = { op: 'save' } }) {
    return (op === 'update' || op === 'delete') && t(`chartAgent.memberManage.template.${op}Note`)
  },
  // Until the scripts have loaded, a template would be stored without them.
  waits: ({ action }) =>
    ['save', 'update'].includes(action?.templateManage?.op ?? '') && !useTemplateSources.getState().scripts,
  Card: TemplateManageCard,
})

registerActionKind('drawing_composition', {
  ...kindOfKit(drawingCompositionKit),
  status: 'drawing_composition',
  statusLabelKey: 'chartAgent.memberManage.kind.composition',
  icon: Shapes,
  summary: compositionSummary,
  tools: ['manage_drawing_composition'],
  reasonText: (reason) => toolStepStateLabel('manage_drawing_composition', 'failed', reason),
  // Built like the warning of template_manage, with 'apply' in the place of 'update': the keys are
  // applyNote and deleteNote, and a missing change again counts as 'save'.
  warning({ drawingComposition: { op } = { op: 'save' } }) {
    return (op === 'apply' || op === 'delete') && t(`chartAgent.memberManage.composition.${op}Note`)
  },
  // Only a composition change that names a chart depends on one being loaded; without a chartId it
  // has nothing to wait for.
  waits: (turn) => turn.action?.drawingComposition?.chartId !== undefined && isActionChartLoading(turn),
  Card: DrawingCompositionCard,
})

registerActionKind('pine_run', {
  ...kindOfKit(pineRunKit),
  // True for the sandbox alone. A run in the editor and a missing pineRun both give false.
  runsBeside: ({ pineRun }) => pineRun?.target === 'sandbox',
  status: 'pine_run',
  statusLabelKey: 'chartAgent.memberActions.kind.scriptRun',
  icon: Play,
  summary: pineRunSummary,
  tools: ['run_pine_draft'],
  reasonText: (reason) => toolStepStateLabel('run_pine_draft', 'failed', reason),
  // Gives a text in each case: 'editor' picks confirmEditor, and anything else, even a missing
  // target, picks confirmSandbox.
  warning: ({ pineRun }) =>
    t(`chartAgent.pineRun.${pineRun?.target === 'editor' ? 'confirmEditor' : 'confirmSandbox'}`),
  needsContext: true,
  waits: isActionChartLoading,
  Card: PineRunCard,
})

registerActionKind('script_save', {
  ...kindOfKit(scriptSaveKit),
  status: 'script_save',
  statusLabelKey: 'chartAgent.memberActions.kind.scriptSave',
  icon: Save,
  summary: scriptSaveSummary,
  tools: ['save_script'],
  reasonText: (reason) => toolStepStateLabel('save_script', 'failed', reason),
  warning: ({ scriptSave }) => scriptSave?.mode === 'overwrite' && t('chartAgent.memberActions.script.overwriteNote'),
  Card: ScriptSaveCard,
})

registerActionKind('script_manage', {
  ...kindOfKit(scriptManageKit),
  status: 'script_manage',
  statusLabelKey: 'chartAgent.memberActions.kind.scriptManage',
  icon: FileCode,
  summary: scriptManageSummary,
  tools: ['rename_script', 'delete_scripts', 'restore_script_version'],
  reasonText: (reason) => toolStepStateLabel('rename_script', 'failed', reason),
  // A missing change counts as a rename, the one operation without a note. 'delete' has its own
  // text and whatever else arrives gets restoreNote, so a new operation would need a branch of its
  // own.
  warning({ scriptManage: { op } = { op: 'rename' } }) {
    return op !== 'rename' && t(`chartAgent.memberManage.script.${op === 'delete' ? 'deleteNote' : 'restoreNote'}`)
  },
  Details: ManagedScripts,
  Card: ScriptManageCard,
})

registerActionKind('community_install', {
  ...kindOfKit(communityInstallKit),
  status: 'community_install',
  statusLabelKey: 'chartAgent.memberActions.kind.communityInstall',
  icon: Download,
  summary: communityInstallSummary,
  tools: ['install_community_script'],
  reasonText: (reason) => toolStepStateLabel('install_community_script', 'failed', reason),
  warning: () => t('chartAgent.memberManage.community.note'),
  Details: ScriptAuthor,
  Card: CommunityInstallCard,
})

registerActionKind('script_run', {
  ...kindOfKit(scriptRunKit),
  // The same rule as for pine_run, read from this kind's own payload. A new target that should
  // count like the sandbox has to be added in both places.
  runsBeside: ({ scriptRun }) => scriptRun?.target === 'sandbox',
  status: 'script_run',
  statusLabelKey: 'chartAgent.memberActions.kind.scriptRun',
  icon: Play,
  summary: scriptRunSummary,
  tools: ['run_script'],
  reasonText: (reason) => toolStepStateLabel('run_script', 'failed', reason),
  needsContext: true,
  waits: isActionChartLoading,
  Card: ScriptRunCard,
})

registerActionKind('review_change', {
  ...kindOfKit(reviewChangeKit),
  status: 'review_change',
  statusLabelKey: 'chartAgent.reviewChange.kind',
  icon: NotebookPen,
  summary: reviewSummary,
  tools: ['update_review'],
  // Uses the same text keys as the rows of the card, so a code reads alike whether the whole
  // action or a single row has failed.
  reasonText: (reason) => firstText(`chartAgent.reviewChange.code.${reason}`),
  // One operation taken from an image is enough: with five operations of which one has that
  // source, the note stands on the whole change. A missing change or an empty list gives no note.
  warning: ({ reviewChange }) =>
    reviewChange?.ops.some(({ source }) => source === 'image') && t('chartAgent.reviewChange.imageNote'),
  Details: ReviewRows,
  Card: ReviewChangeCard,
})
