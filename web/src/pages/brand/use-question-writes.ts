import { useState } from 'react'
import { ConsoleApi } from '../../api/index.ts'
import { useAction } from '../../app/use-action.ts'
import type { QuestionRecord } from '../../contracts/keywords.ts'
import { asObject, numberOr, textOr } from '../../contracts/readers.ts'
import { splitWords } from '../../contracts/words.ts'
import { useConfirm } from '../../ui/ConfirmDialog.tsx'

/**
 * Changes to questions, one at a time. Each tells whether it was made; `message` then says so, or why
 * it wasn't.
 */
export function useQuestionWrites(onWritten: () => void) {
  const { busy, error, run, clearError } = useAction()
  const [done, setDone] = useState('')
  const { confirm, dialog } = useConfirm()
  const confirmDelete = (title: string, message: string) =>
    confirm({ title, message, confirmLabel: '确认删除', danger: true })

  /** `send` gives the message of its success, or nothing when the user decided against it. */
  const write = async (
    failure: string,
    send: () => Promise<string | undefined>,
  ): Promise<boolean> => {
    let written = false
    await run(failure, async () => {
      setDone('')
      const message = await send()
      if (message === undefined) return
      written = true
      setDone(message)
      onWritten()
    })
    return written
  }

  return {
    busy,
    /** Asks before something is deleted. */
    dialog,
    message: { text: error || done, ok: error === '' },
    dismiss: () => {
      clearError()
      setDone('')
    },

    add: (keywordId: string, typed: string) =>
      write('添加提问词失败', async () => {
        const questions = splitWords(typed)
        if (questions.length === 0) throw new Error('请输入提问词')
        const reply = await ConsoleApi.addQuestions([keywordId], questions)
        return `已添加 ${countIn(reply, 'added')} 条提问词`
      }),

    edit: ({ id, question: expectedQuestion }: QuestionRecord, typed: string) =>
      write('更新提问词失败', async () => {
        const question = typed.trim()
        if (question === '') return undefined
        await ConsoleApi.updateQuestion(id, { question, expectedQuestion })
        return '已更新提问词'
      }),

    toggleGoal: ({ id, question: expectedQuestion, goalAchieved }: QuestionRecord) =>
      write('更新状态失败', async () => {
        await ConsoleApi.updateQuestion(id, { goalAchieved: !goalAchieved, expectedQuestion })
        return goalAchieved ? '已取消目标达成' : '已标记目标达成'
      }),

    remove: ({ id, question }: QuestionRecord) =>
      write('删除提问词失败', async () => {
        const { canDelete, message } = asObject(await ConsoleApi.deleteCheckQuestion(id))
        if (canDelete !== true) throw new Error(textOr(message, '仍被引用，无法删除'))
        if (!(await confirmDelete('删除提问词', `删除提问词“${question}”？`))) return undefined
        await ConsoleApi.deleteQuestion(id)
        return ''
      }),

    markAll: (ids: readonly string[], achieved: boolean) =>
      write('批量更新失败', async () => {
        const reply = await ConsoleApi.batchQuestionStatus(ids, achieved)
        const act = achieved ? '已标记目标达成' : '已取消目标达成'
        return `${act} ${countIn(reply, 'updated')} 条`
      }),

    removeAll: (ids: readonly string[]) =>
      write('批量删除失败', async () => {
        const message = `批量删除选中的 ${ids.length} 条提问词？仍被引用的会跳过。`
        if (!(await confirmDelete('批量删除提问词', message))) return undefined
        const reply = await ConsoleApi.batchDeleteQuestions(ids)
        const { skipped } = asObject(reply)
        const kept = Array.isArray(skipped) ? skipped.length : 0
        const deleted = `已删除 ${countIn(reply, 'deleted')} 条`
        return kept > 0 ? `${deleted}，跳过 ${kept} 条仍被引用` : deleted
      }),
  }
}

function countIn(reply: unknown, member: string): number {
  return numberOr(asObject(reply)[member], 0)
}
