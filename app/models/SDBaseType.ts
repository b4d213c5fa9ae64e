/** Kinds of image models. The numbers are stored in the user's own records. */
export enum SDBaseType {
  SD_VEYRACLOUD = -2,
  SD_WEBUI = -1,
  SD1_5 = 0,
  SDXL_TURBO = 1,
  SDXL_BASE = 2,
  SD_MEDIAPIPE = 3,
  SD_COREML = 4,
  SD_QNN = 5,
  SD_MNN = 6,
}
