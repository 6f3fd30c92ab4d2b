import '../../styles/index.css'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { Button } from '../controls/Button.tsx'
import { DataTable } from './DataTable.tsx'

test('by keyboard, a wide table moves only for what lies under its fixed columns', async () => {
  await page.viewport(900, 600)
  const wide = (text: string) => <span style={{ display: 'block', width: 700 }}>{text}</span>
  await render(
    <DataTable
      label="账号"
      rows={['甲', '乙']}
      rowKey={(name) => name}
      columns={[
        { title: '名称', render: (name) => <Button>{name}</Button> },
        { title: '说明', render: () => wide('说明') },
        { title: '官网', render: (name) => <Button>{`开通${name}`}</Button> },
        { title: '备注', render: () => wide('备注') },
        {
          title: '操作',
          render: (name) => (
            <div className="vyr-row-actions">
              <Button>{`编辑${name}`}</Button>
            </div>
          ),
        },
      ]}
    />,
  )
  const scroller = page.getByRole('table').element().parentElement!
  const left = async (name: string) => {
    await userEvent.tab()
    await expect.element(page.getByRole('button', { name, exact: true })).toHaveFocus()
    return scroller.scrollLeft
  }

  await expect(left('甲')).resolves.toBe(0)
  const moved = await left('开通甲')
  expect(moved).toBeGreaterThan(0)
  expect([await left('编辑甲'), await left('乙')]).toEqual([moved, moved])
})
