import type { MediaRecord } from '@quorvane/api-server'
import type { AspectRatio, VideoDocument } from '@quorvane/operating-contracts'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../../../components/fields/TextField.tsx'
import { aspectOptions } from '../formats.ts'
import { VolumeField } from './NumberField.tsx'

interface Props {
  document: VideoDocument
  assets: MediaRecord[]
  change(fields: Partial<VideoDocument>): void
}

/** What holds for the whole video. */
export function BriefSettings({ document, assets, change }: Props) {
  const soundtracks = assets.filter(({ mimeType }) => mimeType.startsWith('audio/'))
  return (
    <>
      <TextField
        label="Project name"
        maxLength={160}
        value={document.title}
        onChange={event => change({ title: event.target.value })}
      />
      <SelectField
        label="Format"
        ariaLabel="Video project format"
        value={document.aspectRatio}
        options={aspectOptions}
        onChange={value => change({ aspectRatio: value as AspectRatio })}
      />
      <TextArea
        label="Brief"
        maxLength={10_000}
        placeholder="Audience, objective, visual style, and what this video should convey."
        value={document.brief}
        onChange={event => change({ brief: event.target.value })}
      />
      <TextArea
        label="Script"
        maxLength={20_000}
        placeholder="Write your script here, then give each scene its visual direction."
        value={document.script}
        onChange={event => change({ script: event.target.value })}
      />
      <SelectField
        label="Soundtrack"
        ariaLabel="Video soundtrack"
        value={document.soundtrackMediaId ?? ''}
        options={[
          { value: '', label: 'Clip audio only' },
          ...soundtracks.map(({ id, title }) => ({ value: id, label: title })),
        ]}
        hint={document.soundtrackMediaId && 'Plays once from the start of the exported cut.'}
        onChange={id => change({ soundtrackMediaId: id || null })}
      />
      {document.soundtrackMediaId && (
        <VolumeField
          label="Soundtrack volume (%)"
          value={document.soundtrackVolume}
          onChange={soundtrackVolume => change({ soundtrackVolume })}
        />
      )}
    </>
  )
}
