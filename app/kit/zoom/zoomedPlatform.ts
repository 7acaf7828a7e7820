import { platform, type Platform, type Rect } from '@floating-ui/react-dom'
import { readZoomFactor } from './readZoomFactor.ts'

/**
 * For layers with fixed position in the body. Anchor and window are measured in the pixels of styles, as the layer's
 * own size is, so flipping, shifting and the resulting position hold at every interface zoom.
 */
export const zoomedPlatform: Platform = {
  ...platform,
  getElementRects: async ({ reference, floating }) => ({
    reference: unzoom(reference.getBoundingClientRect()),
    floating: { x: 0, y: 0, ...(await platform.getDimensions(floating)) },
  }),
  // All lengths are style pixels already. By default the library would treat the root's zoom as a transform and apply
  // it again.
  getScale: () => ({ x: 1, y: 1 }),
  convertOffsetParentRelativeRectToViewportRelativeRect: ({ rect }) => rect,
  getClippingRect() {
    const { offsetLeft = 0, offsetTop = 0, width = innerWidth, height = innerHeight } = window.visualViewport ?? {}
    return unzoom({ x: offsetLeft, y: offsetTop, width, height })
  },
}

function unzoom({ x, y, width, height }: Rect): Rect {
  const zoom = readZoomFactor()
  return { x: x / zoom, y: y / zoom, width: width / zoom, height: height / zoom }
}
