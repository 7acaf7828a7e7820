// Every kind of action that this page can carry out. A kind joins by a call here and its own folder.
import { ChartCandlestick, PencilLine } from 'lucide-react'
import { toolStepStateLabel } from '#agent/answers/turns/toolProgress.ts'
import {
  cancelUserDrawingEdit,
  executeUserDrawingEdit,
  inspectUserDrawingEdit,
  resumeUserDrawingEdit,
} from './drawing-edits/userDrawingEdit.ts'
import { UserDrawingEditCard } from './drawing-edits/UserDrawingEditCard.tsx'
import { registerActionKind } from './kinds/actionKinds.ts'
import {
  cancelSymbolSwitch,
  executeSymbolSwitch,
  inspectSymbolSwitch,
  markSymbolSwitchFresh,
  resumeSymbolSwitch,
  undoSymbolSwitch,
} from './symbol-switch/symbolSwitch.ts'
import { SymbolSwitchCard } from './symbol-switch/SymbolSwitchCard.tsx'

registerActionKind('switch_symbol', {
  status: 'switch_symbol',
  statusLabelKey: 'chartAgent.actionStatus.kind.symbolSwitch',
  icon: ChartCandlestick,
  tools: ['switch_chart_symbol'],
  reasonText: (reason) => toolStepStateLabel('switch_chart_symbol', 'failed', reason),
  needsContext: true,
  autoExecutable: () => true,
  waitsForClick: ({ requiresConfirmation }) => requiresConfirmation,
  cardPresent: ({ action }) => action?.symbolSwitch !== undefined,
  inspect: inspectSymbolSwitch,
  reversible: () => true,
  executor: {
    registerFresh: markSymbolSwitchFresh,
    execute: (turn, { signal }) => executeSymbolSwitch(turn, signal),
    undo: (turn, { signal }) => undoSymbolSwitch(turn, signal),
    resume: (turn, { signal }) => resumeSymbolSwitch(turn, signal),
    cancel: (turn, { signal }) => cancelSymbolSwitch(turn, signal),
    failureKey: 'chartAgent.journal.failed',
  },
  Card: SymbolSwitchCard,
})

registerActionKind('user_drawing_edit', {
  status: 'user_drawing_edit',
  statusLabelKey: 'chartAgent.memberActions.kind.drawingEdit',
  icon: PencilLine,
  tools: ['edit_member_drawings'],
  reasonText: (reason) => toolStepStateLabel('edit_member_drawings', 'failed', reason),
  needsContext: true,
  autoExecutable: () => false,
  waitsForClick: () => true,
  cardPresent: ({ action }) => action?.userDrawingEdit !== undefined,
  inspect: inspectUserDrawingEdit,
  reversible: () => false,
  executor: {
    execute: executeUserDrawingEdit,
    resume: (turn, { signal }) => resumeUserDrawingEdit(turn, signal),
    cancel: (turn, { signal }) => cancelUserDrawingEdit(turn, signal),
    failureKey: 'chartAgent.journal.failed',
  },
  Card: UserDrawingEditCard,
})
