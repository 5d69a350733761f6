// What other screens show of the creative library.
export { FramedAsset } from './AssetPreview.tsx'
export { AssetThumb } from './AssetThumb.tsx'
export { CreativeAssetPicker } from './CreativeAssetPicker.tsx'
export { GenerationForm } from './GenerationForm.tsx'
export { GenerationReview } from './GenerationReview.tsx'
export { GenerationState } from './GenerationState.tsx'
export { MaybeMade } from './MaybeMade.tsx'
