import { useState } from 'react'
import { Button } from '../../ui/controls/Button.tsx'
import { CheckBox } from '../../ui/controls/CheckBox.tsx'
import { downloadFile } from '../../ui/files/download-file.ts'
import { FilePicker } from '../../ui/files/FilePicker.tsx'
import { Picture } from '../../ui/files/Picture.tsx'
import { useObjectUrl } from '../../ui/files/use-object-url.ts'
import { QrPicture } from '../../ui/qr/QrPicture.tsx'
import { Sample } from './Sample.tsx'

const LANDSCAPE = new File(
  [
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 9"><path fill="#9fd3e0" d="M0 0h16v9H0z"/><path fill="#3fa67c" d="M0 9l5-6 4 4 2-2 5 4z"/></svg>',
  ],
  '山水.svg',
  { type: 'image/svg+xml' },
)

/** Files that come in, go out and are shown. */
export function FileSamples() {
  const [file, setFile] = useState(LANDSCAPE)
  const url = useObjectUrl(file)
  return (
    <>
      <Sample title="文件与图片 FilePicker, downloadFile, Picture" className="wide:col-span-8">
        <div className="vyr-actions">
          <FilePicker accept="image/*" onPick={([picked]) => setFile(picked)}>
            选择图片
          </FilePicker>
          <Button icon="download" onClick={() => downloadFile(file.name, file)}>
            下载图片
          </Button>
        </div>
        <ul className="vyr-thumbs">
          <li>
            <CheckBox aria-label={`选择 ${file.name}`} defaultChecked />
            <Picture src={url} alt="" />
            <span className="truncate">{file.name}</span>
            <span className="cap muted">{file.size} B</span>
          </li>
          <li>
            <Picture whole src={url} alt="" />
            完整显示
          </li>
          <li>
            <Picture src={undefined} alt="" />
            尚未上传
          </li>
          <li>
            <Picture src="data:," alt="已损坏的图片" />
            读取失败
          </li>
        </ul>
      </Sample>
      <Sample title="二维码 QrPicture" className="wide:col-span-4">
        <QrPicture text="https://example.com/share/示例净水" label="示例二维码" />
        <QrPicture text="" label="空的二维码" />
      </Sample>
    </>
  )
}
