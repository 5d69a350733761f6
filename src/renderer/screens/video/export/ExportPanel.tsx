import type { VideoExportProgress } from '@quorvane/video-cut'
import { Button } from '../../../components/Button.tsx'
import { showFromTop } from '../../../components/in-sight.ts'
import { Section } from '../../../components/Section.tsx'
import { downloadVideoFile } from '../../../lib/save-file.ts'
import { VideoPlayer } from '../player/VideoPlayer.tsx'
import styles from './ExportPanel.module.css'
import type { ExportedCut } from './use-export.ts'

const PHASES = {
  loading: 'Loading clips',
  rendering: 'Rendering your cut',
  finalizing: 'Finishing export',
}

/** Comes into sight by itself: “Export cut” stands in the bar, from where this may be scrolled away. */
export function ExportProgress({
  progress: { phase, fraction },
  onCancel,
}: {
  progress: VideoExportProgress
  onCancel(): void
}) {
  const label = `${PHASES[phase]}…`
  return (
    <div ref={showFromTop} className={styles.panel}>
      <div className={styles.head}>
        <span role="status">{label}</span>
        <span className={styles.percent}>{Math.round(fraction * 100)}%</span>
        <Button size="small" onClick={onCancel}>
          Cancel export
        </Button>
      </div>
      <progress aria-label={label} value={fraction} className={styles.bar} />
      <p className={styles.note}>Keep this studio open while exporting.</p>
    </div>
  )
}

export function ExportReady({ cut, onClose }: { cut: ExportedCut; onClose(): void }) {
  const { blob, extension, subtitles, title } = cut
  const saveSubtitles = () =>
    downloadVideoFile(new Blob([subtitles], { type: 'text/plain;charset=utf-8' }), `${title}.srt`)
  return (
    <div ref={showFromTop} className={styles.panel}>
      <Section
        label={`Export ready · ${extension.toUpperCase()}`}
        right={
          <>
            <Button size="small" onClick={() => downloadVideoFile(blob, `${title}.${extension}`)}>
              Download video
            </Button>
            {subtitles && (
              <Button size="small" onClick={saveSubtitles}>
                Download subtitles
              </Button>
            )}
            <Button size="small" variant="quiet" onClick={onClose}>
              Close preview
            </Button>
          </>
        }
      >
        <VideoPlayer key={cut.url} src={cut.url} aspectRatio={cut.aspectRatio} />
      </Section>
    </div>
  )
}
