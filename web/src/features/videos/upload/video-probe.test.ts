import { afterEach, expect, test, vi } from 'vitest'
import { VideoFileProbe } from './video-probe.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each([
  ['its metadata', false, 8000, { durationSec: null, warning: expect.stringContaining('元数据') }],
  ['its frame', true, 4000, { durationSec: 5, width: 640, warning: '' }],
])('a video that never gives %s is given up in time', async (_what, hasMetadata, ms, found) => {
  vi.useFakeTimers()
  const video = Object.assign(document.createElement('div'), {
    duration: 4.6,
    videoWidth: 640,
    videoHeight: 360,
    load: () => {},
  })
  vi.spyOn(document, 'createElement').mockReturnValueOnce(video)
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  const probe = VideoFileProbe(new File(['video'], 'a.mp4'))
  if (hasMetadata) video.dispatchEvent(new Event('loadedmetadata'))

  await vi.advanceTimersByTimeAsync(ms - 1)
  expect(revoke).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(revoke).toHaveBeenCalledOnce()
  expect(await probe).toMatchObject({ ...found, posterFile: null })
})
