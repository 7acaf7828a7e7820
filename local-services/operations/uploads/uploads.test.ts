/*
 * These tests send images through the upload routes and fetch them again from the addresses that
 * come back. They cover how a format is recognised, the limits on bytes and pixels, signed
 * addresses, and the replacement of a profile picture. The files are tiny forged headers, padded
 * with zeros where the size matters, because the service looks only at their first bytes.
 */
import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import {
  MAX_IMAGE_BYTES,
  MAX_IMAGE_BYTES_OF_ACCOUNT,
  OPERATIONS_ROUTES as ROUTES,
  type UploadedImage,
} from '#packages/core/wire/operationsRoutes.ts'
import { IMAGE_KIND } from './Images.ts'

/**
 * The signature of a PNG file, with one character for each byte. It has to be written as latin1,
 * since UTF-8 would turn the first character into two bytes.
 */
const PNG = '\x89PNG\r\n\x1a\n'

/**
 * Fills the file with zeros after the content, up to the given length. The type is PNG whatever
 * the content is, and the name tries to leave the folder, so a test passes only if the service
 * relies on neither.
 */
function formOf(content: string, length = content.length): FormData {
  const form = new FormData()
  const bytes = Buffer.alloc(length).fill(content, 0, content.length, 'latin1')
  form.set('file', new Blob([bytes], { type: 'image/png' }), '../../picture.png')
  return form
}

test.each([
  ['image/png', PNG],
  ['image/jpeg', '\xff\xd8\xff\xe0'],
  ['image/gif', 'GIF89a'],
  ['image/webp', 'RIFF\n\0\0\0WEBP'],
])('%s is recognised by its content, and served as that', async (type, content) => {
  const services = await startTestServices()
  const { token } = await services.register()
  // Each format is sent as `image/png`, so the right type in the reply can come only from the
  // bytes.
  const { url } = await services.call<UploadedImage>(ROUTES.uploadImage, { token, body: formOf(content) })
  const reply = await services.ask(url)
  expect(Object.fromEntries(reply.headers)).toMatchObject({ 'content-type': type, 'x-content-type-options': 'nosniff' })
  expect(Buffer.from(await reply.arrayBuffer()).toString('latin1')).toBe(content)
})

// The file with one byte too many still fits into the limit of the body, which has room for the
// form, and is refused by the check of the file's own size. An empty file has no first bytes that
// could match a format.
test.each([
  { name: 'SVG named .png', body: () => formOf('<svg onload="alert(1)"/>'), outcome: '415 UNSUPPORTED_IMAGE' },
  { name: 'an empty file', body: () => formOf(''), outcome: '415 UNSUPPORTED_IMAGE' },
  { name: '5 MiB', body: () => formOf(PNG, MAX_IMAGE_BYTES), outcome: 'ok' },
  { name: '5 MiB and a byte', body: () => formOf(PNG, MAX_IMAGE_BYTES + 1), outcome: '413 PAYLOAD_TOO_LARGE' },
  { name: 'a form without a file', body: () => new FormData(), outcome: '400 INVALID_REQUEST' },
  { name: 'JSON', body: () => ({ file: PNG }), outcome: '400 INVALID_REQUEST' },
])('an upload of $name: $outcome', async ({ body, outcome }) => {
  const services = await startTestServices()
  const { token } = await services.register()
  expect(await services.outcome(ROUTES.uploadImage, { token, body: body() })).toBe(outcome)
})

/** The beginning of a file with these bytes at these places. */
function pictureOf(length: number, parts: Record<number, string>): string {
  const file = Buffer.alloc(length)
  // The keys of an object come back as strings, hence `Number`.
  for (const [at, text] of Object.entries(parts)) file.write(text, Number(at), 'latin1')
  return file.toString('latin1')
}

// Each header claims 16,000 by 16,000 pixels in the way of its format. PNG writes 0x3e80 with the
// high byte first, GIF and lossy WebP with the low byte first. The other two WebP forms store the
// size less one, 0x3e7f, and the lossless one packs it into 14 bits.
test.each([
  { format: 'PNG', large: pictureOf(40, { 0: PNG, 16: '\0\0\x3e\x80\0\0\x3e\x80' }) },
  { format: 'GIF', large: pictureOf(40, { 0: 'GIF89a\x80\x3e\x80\x3e' }) },
  { format: 'WebP', large: pictureOf(40, { 0: 'RIFF\n\0\0\0WEBPVP8X', 24: '\x7f\x3e\0\x7f\x3e\0' }) },
  { format: 'lossless WebP', large: pictureOf(40, { 0: 'RIFF\n\0\0\0WEBPVP8L', 21: '\x7f\xfe\x9f\x0f' }) },
  { format: 'lossy WebP', large: pictureOf(40, { 0: 'RIFF\n\0\0\0WEBPVP8 ', 26: '\x80\x3e\x80\x3e' }) },
])('a profile picture of 256 million pixels is refused as $format', async ({ large }) => {
  const services = await startTestServices()
  const { token } = await services.register()
  expect(await services.outcome(ROUTES.uploadAvatar, { token, body: formOf(large) })).toBe('422 TOO_MANY_PIXELS')
})

test('an image is served only at a signed address, which lasts ten minutes and only its owner can renew', async () => {
  const services = await startTestServices()
  const [ann, bob] = await Promise.all([services.register(), services.register()])
  const upload = () => services.call<UploadedImage>(ROUTES.uploadImage, { token: ann.token, body: formOf(PNG) })
  const [{ url, objectKey }, other] = [await upload(), await upload()]
  const statusOf = async (address: string) => (await services.ask(address)).status
  // The first has no signature, and the second is no name of an image. The next two change the
  // expiry and the name, both of which the signature covers. The last would need no signature as
  // an avatar, but no file has that name.
  const forged = [
    `${ROUTES.uploadedFiles}/${objectKey}`,
    `${ROUTES.uploadedFiles}/..%2Fsigning.key`,
    url.replace('expires=', 'expires=9'),
    url.replace(objectKey, other.objectKey),
    url.replace('image-', 'avatar-'),
  ]
  for (const address of forged) expect(await statusOf(address), address).toBe(404)

  // An address is valid only while its expiry lies in the future, so exactly ten minutes are
  // enough to end it.
  services.skipTime(10 * MINUTE_MS)
  expect(await statusOf(url)).toBe(404)
  const { images, documentsOf } = services.operations
  // The address is new but the image is the same, so only the old address had expired, not the
  // file.
  expect(await statusOf(images.addressOf(documentsOf(ann.id), objectKey)!)).toBe(200)
  expect(images.addressOf(documentsOf(bob.id), objectKey)).toBeUndefined()
})

test('an avatar is public and becomes the account’s picture, which nothing else changes', async () => {
  const services = await startTestServices()
  const { token } = await services.register()
  const upload = () => services.call<UploadedImage>(ROUTES.uploadAvatar, { token, body: formOf(PNG) })
  // One after the other, so that the second upload is the one that replaces the first.
  const [old, current] = [await upload(), await upload()]
  // The name may be changed here, but the foreign address must not become the picture.
  const body = { name: 'Ada', avatar: 'https://thief.example/a.png' }
  expect(await services.call(ROUTES.me, { method: 'PATCH', token, body })).toMatchObject({ avatar: current.url })
  expect((await services.ask(current.url)).status).toBe(200)
  // The old file is deleted after the commit without anybody waiting for it, so it may still be
  // served for a moment.
  await expect.poll(async () => (await services.ask(old.url)).status).toBe(404)
})

test('an account whose images have reached their limit can still change its picture', async () => {
  const services = await startTestServices()
  const { token, id } = await services.register()
  const upload = (path: string) => services.outcome(path, { token, body: formOf(PNG, MAX_IMAGE_BYTES) })
  const avatars = [await upload(ROUTES.uploadAvatar), await upload(ROUTES.uploadAvatar)]
  // One avatar is left of the two, as the second replaced the first. With this entry the account
  // stands two full images below its limit, which is just where other images must stop. An avatar
  // may use that room: it brings the sum to one image below the limit, and the one it replaces is
  // then removed.
  const bytes = MAX_IMAGE_BYTES_OF_ACCOUNT - 3 * MAX_IMAGE_BYTES
  services.operations.documentsOf(id).put(IMAGE_KIND, 'earlier ones', { bytes })
  expect(await upload(ROUTES.uploadImage)).toBe('413 UPLOAD_QUOTA_EXCEEDED')
  expect([...avatars, await upload(ROUTES.uploadAvatar)]).toEqual(['ok', 'ok', 'ok'])
})
