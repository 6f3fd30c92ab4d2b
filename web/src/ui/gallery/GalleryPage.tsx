import { DialogSamples } from './DialogSamples.tsx'
import { EditorSamples } from './EditorSamples.tsx'
import { FieldSamples } from './FieldSamples.tsx'
import { FoundationSamples } from './FoundationSamples.tsx'
import { ListSamples } from './ListSamples.tsx'
import { StatusSamples } from './StatusSamples.tsx'
import { SwitchSamples } from './SwitchSamples.tsx'

/** Every component in every state, for whoever builds a page or changes a look. Development only. */
export function GalleryPage() {
  return (
    <main className="vyr-cols items-stretch gap-3.5 px-8 py-7">
      <FoundationSamples />
      <SwitchSamples />
      <FieldSamples />
      <StatusSamples />
      <DialogSamples />
      <EditorSamples />
      <ListSamples />
    </main>
  )
}
