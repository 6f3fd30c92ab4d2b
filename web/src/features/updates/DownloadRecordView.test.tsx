import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import type { DownloadRecord } from '#bridge/update-channel.ts'
import { DownloadRecordView } from './DownloadRecordView.tsx'

const RECORD: DownloadRecord = {
  id: 'download-1',
  trigger: 'manual',
  sha256: '5d0f2c9e'.repeat(8),
  status: 'ready',
  cache: 'complete',
  cachedBytes: 0,
  reusedBytes: 0,
  downloadedBytes: 0,
  requestCount: 0,
  rangeOffset: 0,
  measurementComplete: false,
  revision: '3f9c1ab2'.repeat(5),
  expectedBytes: 2_097_152,
  startedAt: '2026-03-12T10:00:00Z',
  updatedAt: '2026-03-12T10:01:30Z',
}

test.each<[string, Partial<typeof RECORD>, string[]]>([
  [
    'a continued download that the service began anew',
    { cache: 'partial', status: 'interrupted', requestCount: 1, rangeOffset: 512, httpStatus: 200 },
    [
      '2026-03-12 18:00:00 → 18:01:30 · 手动检查 · 断点缓存 · 执行中断 · 3f9c1ab2',
      '本次网络接收：0 B（记录未完成，实际可能更多） · 下载请求尝试：1 次',
      '请求续传位置：512 B；服务端返回全量，重新下载完整包',
    ],
  ],
  [
    'a cached installer',
    { cache: 'complete', status: 'ready', reusedBytes: 2_097_152, measurementComplete: true },
    [
      '安装包：2,097,152 B（2.00 MiB） · 使用本地数据：2,097,152 B（2.00 MiB）',
      '本次网络接收：0 B · 下载请求尝试：0 次',
      '此次未请求下载安装包。',
    ],
  ],
])('%s', async (_case, facts, lines) => {
  const { container } = await render(<DownloadRecordView record={{ ...RECORD, ...facts }} />)
  for (const line of lines) expect(container.textContent).toContain(line)
})
