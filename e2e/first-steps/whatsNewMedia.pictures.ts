// Makes the media of What's New in `screenshots/whats-new/`. Copy them to `features/whats-new/media/` for a release.
import { mkdirSync, writeFileSync } from 'node:fs'
import { test } from 'vitest'
import { pickTool, untilDrawable } from '#e2e/drawings/drawingJourney.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'

const FOLDER = 'screenshots/whats-new'
const JPEG = { type: 'jpeg', quality: 70 } as const
/**
 * The width and height also set the size of the video's canvas, so each frame fills it at one
 * pixel to one.
 */
const CLIP = { x: 0, y: 72, width: 720, height: 360 }
const DRAG_STEPS = 16
const FRAME_MS = 70

test('the workbench in two themes, and a grid', async () => {
  // At half scale the picture of an 800 by 600 window is 400 by 300 pixels.
  const page = await openWorkbench('/', { viewport: { width: 800, height: 600 }, deviceScaleFactor: 0.5 })
  const shoot = async (name: string) => {
    await page.waitForTimeout(1500)
    await page.screenshot({ ...JPEG, path: `${FOLDER}/${name}.jpg` })
  }
  await page.evaluate(() => workspaceState().setTheme('classic-light'))
  await shoot('light')
  await page.evaluate(() => workspaceState().setTheme('classic-dark'))
  await shoot('dark')
  await page.evaluate(() => workspaceState().setChartLayout({ rows: 2, cols: 2 }))
  await shoot('grid')
})

test('a trend line being drawn', async () => {
  const page = await openWorkbench('/', { viewport: { width: 1200, height: 600 } })
  await page.evaluate(() => workspaceState().setTheme('classic-dark'))
  const toWindow = await untilDrawable(page)
  await pickTool(page, 'Lines', 'Trend line')
  await page.mouse.click(...toWindow({ x: 100, y: 300 }))
  const frames: Buffer[] = []
  // Both ends count, so 16 steps give 17 frames. The pointer goes from (100, 300) to (580, 124).
  for (let step = 0; step <= DRAG_STEPS; step++) {
    await page.mouse.move(...toWindow({ x: 100 + 30 * step, y: 300 - 11 * step }))
    frames.push(await page.screenshot({ ...JPEG, clip: CLIP }))
  }
  // The function runs in the page and can't reach this module's constants, so all it needs is in
  // the argument. Frames travel as base64 and the video returns as an array of numbers, because
  // bytes don't pass as they are.
  const video = await page.evaluate(encodeVideo, {
    frames: frames.map((frame) => frame.toString('base64')),
    frameMs: FRAME_MS,
    ...CLIP,
  })
  mkdirSync(FOLDER, { recursive: true })
  writeFileSync(`${FOLDER}/drawing.jpg`, frames.at(-1)!)
  writeFileSync(`${FOLDER}/drawing.webm`, Buffer.from(video))
})

/** The last frame stays as long as all the others took. */
async function encodeVideo({
  frames,
  frameMs,
  width,
  height,
}: {
  frames: string[]
  frameMs: number
  width: number
  height: number
}) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm', videoBitsPerSecond: 4_000_000 })
  // Started without an interval, the recorder hands over everything in one event after `stop`.
  const recorded = new Promise<BlobEvent>((resolve) => recorder.addEventListener('dataavailable', resolve))
  recorder.start()
  // With 17 frames this draws 34 pictures of 70 ms each, about 2.4 seconds. The recorder works in
  // real time, so the pause sets the pace.
  for (const frame of [...frames, ...frames.map(() => frames.at(-1))]) {
    const image = Object.assign(new Image(), { src: `data:image/jpeg;base64,${frame}` })
    await image.decode()
    canvas.getContext('2d')!.drawImage(image, 0, 0)
    await new Promise((resolve) => setTimeout(resolve, frameMs))
  }
  recorder.stop()
  return [...new Uint8Array(await (await recorded).data.arrayBuffer())]
}
