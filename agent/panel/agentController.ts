import '#agent/actions/registerActionKinds.ts'
import { askedCharts } from '#agent/asking/charts/askedCharts.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { TurnController } from './TurnController.ts'

let controller: TurnController | undefined
onStartFresh(() => {
  controller?.dispose()
  controller = undefined
})

/** The page's one controller. It comes with the first panel, and an answer goes on while no panel shows it. */
export function agentController(): TurnController {
  return (controller ??= new TurnController(askedCharts))
}
