/*
 * Runs the upload queue and the lookup of picture addresses against a test page whose routes give
 * set answers. Before each test a new page opens, the uploads are numbered from one again, a
 * policy with small image limits is set and an account signs in. The upload tests add files to an
 * ImageUploads that sits on a bare panel store, then compare its pending pictures, its error and
 * the panel's attachments. The address tests change just the answer of the access route and look
 * at what resolveImageUrl makes of it.
 */
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { PanelState } from '#agent/panel/PanelState.ts'
import { NO_ADDITIONS } from '#agent/sending/TurnSendRequest.ts'
import { useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { samplePicture } from '#packages/core/agent/samples.testing.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { createGate, openTestPage, refusal, success, type TestPage } from '#services/page.testing.ts'
import { eventually } from '#tools/testing/eventually.ts'
import { ImageUploads } from './ImageUploads.ts'
import { resolveImageUrl } from './resolveImageUrl.ts'

const UPLOAD = 'upload/image'
const ACCESS = 'chart-agent/images/access'
/**
 * With these limits a third picture is one too many, and 101 bytes are refused where 100 still
 * fit.
 */
const imageInput = { enabled: true, maxImages: 2, maxImageBytes: 100, mimeTypes: ['image/png'] }

let page: TestPage
let uploadCount = 0

beforeEach(async () => {
  page = await openTestPage()
  uploadCount = 0
  // The counter goes up before it is used, so the first upload of a test gets sample 1 and the
  // next one sample 2.
  page.answer(UPLOAD, () => success({ url: '/x', ...samplePicture(++uploadCount) }))
  useAgentPolicy.setState({ policy: { enabled: true, allowedModes: ['auto'], features: {}, imageInput } })
  adoptCredentials('ada', 'token')
})

const fileOf = (size: number, type = 'image/png') => new File([new Uint8Array(size)], 'chart.png', { type })

function openUploads() {
  // The cast lets three fields stand for the whole panel state. Code that reads another field
  // finds undefined here.
  const panel = createStore(
    () => ({ additions: NO_ADDITIONS, conversation: { key: 'one' }, error: null }) as PanelState,
  )
  const uploads = new ImageUploads(panel)
  onTestFinished(() => uploads.dispose())
  const attached = () => panel.getState().additions.attachments.length
  return { panel, uploads, attached, error: () => uploads.store.getState().error }
}

test.each([
  { name: 'one more than fit', files: [fileOf(9), fileOf(9), fileOf(9)], attached: 2, error: 'up to 2 images' },
  { name: 'an SVG', files: [fileOf(9, 'image/svg+xml'), fileOf(9)], attached: 1, error: 'Choose a JPEG' },
  { name: 'an empty file', files: [fileOf(0)], attached: 0, error: 'empty or larger' },
  { name: 'a byte too much', files: [fileOf(101), fileOf(100)], attached: 1, error: 'empty or larger' },
])('of $name, $attached is attached', async ({ files, attached: count, error: text }) => {
  const { uploads, attached, error } = openUploads()
  uploads.add(files)
  // Uploads go on after add has returned, so the attachments are counted once nothing blocks any
  // more.
  await eventually(() => expect(uploads.isBlocking).toBe(false))
  expect({ attached: attached(), error: error() }).toEqual({ attached: count, error: expect.stringContaining(text) })
})

test('a failed upload holds the question back until it is removed', async () => {
  page.answer(UPLOAD, () => refusal(413, 'UPLOAD_QUOTA_EXCEEDED'))
  const { panel, uploads, attached, error } = openUploads()
  uploads.add([fileOf(9)])
  await eventually(() => expect(error()).toContain('upload limit'))
  const [image] = uploads.store.getState().pending
  expect({ state: image!.state, isBlocking: uploads.isBlocking }).toEqual({ state: 'failed', isBlocking: true })
  // Set by hand, to show that removing the picture also clears the panel's own refusal and not
  // just the error of the uploads.
  panel.setState({ error: { text: () => 'Wait for the images' } })
  uploads.removePending(image!.id)
  expect({
    refusal: panel.getState().error,
    error: error(),
    isBlocking: uploads.isBlocking,
    attached: attached(),
  }).toEqual({
    refusal: null,
    error: '',
    isBlocking: false,
    attached: 0,
  })
})

test('a picture that arrives after a change of conversation joins none', async () => {
  const gate = createGate()
  page.answer(UPLOAD, () => gate.wait().then(() => success({ url: '/x', ...samplePicture(1) })))
  const { panel, uploads, attached } = openUploads()
  uploads.add([fileOf(9)])
  // The gate still holds the answer back, so the key changes between the start of the upload and
  // its end.
  panel.setState({ conversation: { ...panel.getState().conversation, key: 'two' } })
  gate.release()
  // Nothing is meant to be attached, so there is no change to wait for. The pause gives the late
  // answer time to do harm.
  await new Promise((resolve) => setTimeout(resolve, 10))
  expect({ attached: attached(), isBlocking: uploads.isBlocking }).toEqual({ attached: 0, isBlocking: false })
})

// The export path is refused because it lies outside the uploaded files and is no web address. The
// one in capitals passes the web pattern, which ignores case, and fails on its user name and
// password.
test.each([
  ['/api/v1/upload/files/image-1.png?signature=a', true],
  ['/api/v1/account/export', false],
  ['javascript:alert(1)', false],
  ['https://cdn.example/a.png', true],
  ['HTTPS://user:pw@cdn.example/a.png', false],
  ['https://cdn.example/a.png#b', false],
])('a picture may lie at %s: %s', async (url, isAllowed) => {
  page.answer(ACCESS, () => success({ url }))
  const address = resolveImageUrl('image-1.png')
  if (isAllowed) expect(await address).toContain(url)
  else await expect(address).rejects.toThrow('invalid image location')
})
