/** Progress of a download and its installation. */
export interface DownloadProgress {
  /** 0 to 100, not rounded; NaN until the size is known. During the installation, the progress of that. */
  downloadedPercentage: number;
  /** The download is complete and is being installed. */
  installing: boolean;
  /** It failed or was interrupted. The user can start it again. */
  failed?: boolean;
}

export const isComplete = (progress: DownloadProgress | undefined) =>
  progress !== undefined && progress.downloadedPercentage >= 100 && !progress.installing && !progress.failed;
