import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import { Gesture } from './Gesture.ts'

type DragFlag = 'isDragging' | 'isPriceAxisDragging' | 'isTimeAxisDragging'

/** A drag that moves the view. Heavy work waits while its flag is up, and the host hears of its end. */
export abstract class ViewDrag extends Gesture {
  constructor(context: ChartContext, flag: DragFlag) {
    super(context)
    context[flag] = true
    this.own(() => {
      context[flag] = false
      if (!context._destroyed) context.dataManager.flushPendingTicks()
      context.redraw()
    })
  }

  protected override onRelease(): void {
    this.context.host.onPanEnd?.()
  }

  protected override onCancel(): void {
    stopCoasting(this.context)
    this.context.host.onPanEnd?.()
  }
}

/** Also forgets the speed and the leftover pixels of the last pan. */
export function stopCoasting({ viewport }: ChartContext): void {
  viewport.stopInertia()
  viewport.finishPanning()
}
