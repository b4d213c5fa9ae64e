/** Kinds of image models. Stored records of the user's models contain these numbers. */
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
