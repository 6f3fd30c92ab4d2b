import { WebsiteDesignApi } from '../../../api/website-design.ts'
import type { Step } from '../../../session/session-scope.ts'
import { useRequestKey } from '../../../ui/hooks/use-request-key.ts'
import { publishPreview } from '../preview/publish-preview.ts'
import { DRAFT_SAVED, type DesignWorkspace } from './use-design-workspace.ts'

export type DesignWrites = ReturnType<typeof useDesignWrites>

/** The free writes. Each keeps its request id until it succeeds or what it sends changes. */
export function useDesignWrites(workspace: DesignWorkspace, onChanged: () => void) {
  const requestKey = useRequestKey()
  const { reply, edit, confirm } = workspace

  /** `send` answers false when it has changed nothing. */
  const write = (
    kind: 'save' | 'publish' | 'restore',
    done: string,
    send: (step: Step, keyFor: (body: unknown) => string) => Promise<unknown>,
  ) =>
    workspace.run(kind, '操作未确认，输入已保留，可重试原操作', async (step) => {
      const keyFor = (body: unknown) => requestKey.keyFor(JSON.stringify([kind, body]))
      let isDone = false
      try {
        isDone = (await send(step, keyFor)) !== false
      } finally {
        // An earlier "官网已发布。" must not stand beside a failure.
        if (!isDone) workspace.notify('')
      }
      if (!isDone) return
      requestKey.done()
      if (kind !== 'save') edit.finish()
      onChanged()
      workspace.notify(done, kind !== 'save')
    })

  return {
    save: () =>
      write('save', DRAFT_SAVED, (step, keyFor) =>
        edit.save(step, (design, expectedVersion) => {
          const body = { expectedVersion, design }
          return WebsiteDesignApi.save(body, keyFor(body))
        }),
      ),
    restore: async (revisionId: string | number | undefined) => {
      if (edit.isEdited && !(await confirm('恢复历史版本会替换未保存编辑，是否继续？'))) return
      const body = { expectedVersion: reply.version, revisionId }
      await write('restore', '历史版本已恢复到草稿，尚未发布。', (step, keyFor) =>
        step(() => WebsiteDesignApi.restore(body, keyFor(body))),
      )
    },
    publish: async (previewToken: string, onOutdated: () => void) => {
      const message =
        '确认将已保存并预览的草稿发布到官网？包含原菜单已保存内容与当前版式，不扣生成算力。'
      if (!(await confirm({ title: '发布官网', message, confirmLabel: '发布' }))) return
      await write('publish', '官网已发布。', (step, keyFor) =>
        publishPreview(step, { previewToken, idempotencyKey: keyFor(previewToken), onOutdated }),
      )
    },
  }
}
