import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { userEvent } from 'vitest/browser'
import { FilePicker } from './FilePicker.tsx'

test('the files are handed over and the field is emptied, so that the same can be picked again', async () => {
  const picked = vi.fn()
  await render(
    <FilePicker accept=".txt" multiple onPick={(files) => picked(files.map(({ name }) => name))}>
      选择文档
    </FilePicker>,
  )
  const input = document.querySelector('input')!
  await userEvent.upload(input, [new File(['甲'], 'a.txt'), new File(['乙'], 'b.txt')])
  expect(picked.mock.calls).toEqual([[['a.txt', 'b.txt']]])
  expect(input.files).toHaveLength(0)
})
