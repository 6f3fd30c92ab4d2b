import '../../styles/index.css'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { TrendChart } from './TrendChart.tsx'

function show(shares: (number | undefined)[]) {
  const rows = shares.map((share, day) => ({ date: `03-${day + 10}`, share, count: 7 }))
  return render(
    <TrendChart
      label="趋势"
      rows={rows}
      share={{ key: 'share', name: '可见性' }}
      count={{ key: 'count', name: '引用次数' }}
    />,
  )
}

const points = () => document.querySelectorAll('.vyr-chart-point').length

test('a day without a value stays a gap: in the line, the read-out and the text', async () => {
  await show([30, 40, undefined, 50, 60])
  // The first chart loads the module that draws them, which a busy machine has yet to build.
  await expect.poll(points, { timeout: 90_000 }).toBe(4 + 5)
  const line = document.querySelector('.recharts-area-curve')!.getAttribute('d')!
  expect(line.match(/M/gu)).toHaveLength(2)

  await userEvent.hover(document.querySelector('.recharts-wrapper')!)
  await expect
    .poll(() => document.querySelector('.vyr-readout')?.textContent)
    .toBe('03-12可见性—引用次数7')
  await expect.element(page.getByRole('row', { name: '03-11 40% 7' })).toBeInTheDocument()
})

test('a long series marks only the day that stands alone between gaps', async () => {
  await show([...Array<number>(13).fill(30), undefined, 50, undefined])
  await expect.poll(points).toBe(1)
})
