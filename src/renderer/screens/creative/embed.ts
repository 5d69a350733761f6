// What other screens show of the creative library.
export { ADDED_TYPES, AddFiles } from './AddFiles.tsx'
export { FramedAsset } from './AssetPreview.tsx'
export { AssetThumb } from './AssetThumb.tsx'
export { CreativeAssetPicker } from './CreativeAssetPicker.tsx'
export { GenerationForm } from './GenerationForm.tsx'
export { GenerationReview } from './GenerationReview.tsx'
export { GenerationState } from './GenerationState.tsx'
export { MaybeMade } from './MaybeMade.tsx'
