/*
 * Starts a timeout, an interval and a request under followWork, ends them at once, and checks that
 * none reports back.
 */
import { createServer } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { followWork } from './endWork.ts'

test('after the end no timer fires, no request is answered, and new work runs as before', async () => {
  const server = createServer((_, response) => void wait(20).then(() => response.end()))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const { port } = server.address() as { port: number }
  const ask = () => fetch(`http://127.0.0.1:${port}`)

  const told: string[] = []
  const end = followWork()
  setTimeout(() => told.push('timeout'), 10)
  const interval = setInterval(() => told.push('interval'), 10)
  onTestFinished(() => clearInterval(interval))
  void ask().then(() => told.push('answer'))
  end()

  // ask looks up fetch at each call, so this one uses the restored fetch. Its 20 ms and the next
  // 20 outlast the 10 ms timers.
  await ask()
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(told).toEqual([])
})
