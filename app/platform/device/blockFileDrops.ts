import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'

/** A file that no component accepts would be opened in place of the page. */
export function blockFileDrops(target: EventTarget = document): Release {
  return releaseAll(listen(target, 'dragover', refuseFiles), listen(target, 'drop', refuseFiles))
}

function refuseFiles(event: DragEvent): void {
  if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
  event.preventDefault()
  if (event.type === 'dragover') event.dataTransfer.dropEffect = 'none'
}
