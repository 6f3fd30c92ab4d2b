import { ContentState, Editor, EditorState, Modifier, type EditorProps } from 'draft-js'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import 'draft-js/dist/Draft.css'

type Options = Omit<EditorProps, 'editorState' | 'onChange'>

/** Draft.js in a page that otherwise does without React. */
export class DraftEditor {
  private current: EditorState
  private generation = 0
  private readonly root
  private readonly options: Options

  constructor(container: HTMLElement, text: string, options: Options) {
    this.current = EditorState.createWithContent(ContentState.createFromText(text))
    this.root = createRoot(container.appendChild(document.createElement('div')))
    this.options = options
    this.show(this.current)
  }

  get state(): EditorState {
    return this.current
  }

  get text(): string {
    return this.current.getCurrentContent().getPlainText()
  }

  /** The page has it when this returns. */
  show(state: EditorState): void {
    flushSync(() => this.render(state))
  }

  append(text: string): void {
    const end = EditorState.moveSelectionToEnd(this.current)
    const content = Modifier.insertText(end.getCurrentContent(), end.getSelection(), text)
    this.show(EditorState.push(end, content, 'insert-characters'))
  }

  /** Throws away whatever the page shows, and draws the model anew. */
  redraw(): void {
    this.generation += 1
    this.show(this.current)
  }

  private render(state: EditorState): void {
    const options = this.options
    this.current = state
    this.root.render(
      <Editor
        key={this.generation}
        {...options}
        editorState={state}
        onChange={(next) => this.render(next)}
      />,
    )
  }
}
