// The ways into training. The page's start imports this file, so it loads no screen.
import { importForUser } from '#app/i18n/i18n.ts'
import { lazyLayer, type ChartLayer } from '#chart/host/layers/ChartLayer.ts'

/** The dock's place in the right panel. */
export const TRAINING_PANE = 'training'
/** The lobby opens below the button that has this attribute. */
export const TRAINING_LOBBY_ANCHOR = 'data-training-lobby-anchor'

/** Deals a question by the user's last choice. Training must be open. */
export async function startChartDrill(): Promise<boolean> {
  const { requestTrainingQuestion } = await importForUser(() => import('./start/dealing.ts'))
  return requestTrainingQuestion()
}

export const TRAINING_LAYERS: readonly ChartLayer[] = [
  {
    id: 'drills',
    // The hub opens from notices, too, while a narrow window shows another chart.
    when: ({ chartIndex, workspace }) => chartIndex === 0 || workspace.showsOneChart,
    Layer: lazyLayer(
      () => import('#features/training-hub/DrillHost.tsx'),
      'DrillHost',
      'miscUi.appShell.training',
      'view',
    ),
  },
  {
    id: 'training-lobby',
    when: ({ replay }) => replay === 'drillStart',
    Layer: lazyLayer(
      () => import('./start/TrainingLobbyDropdown.tsx'),
      'TrainingLobbyDropdown',
      'miscUi.appShell.training',
    ),
  },
  {
    id: 'training-plan',
    when: ({ replay, workspace }) => workspace.replayTrainingMode && (replay === 'active' || replay === 'rebasing'),
    Layer: lazyLayer(
      () => import('./plan/TrainingChartActions.tsx'),
      'TrainingChartActions',
      'miscUi.appShell.training',
    ),
  },
  {
    id: 'training-dock',
    when: ({ replay, workspace }) => workspace.replayTrainingMode && (replay === 'active' || replay === 'rebasing'),
    Layer: lazyLayer(() => import('./dock/FloatingTraining.tsx'), 'FloatingTraining', 'miscUi.appShell.training'),
  },
]
