/** One report about a download and what follows it. */
export interface DownloadProgress {
  /** 0 to 100, not rounded; not a number until the size is known. While it installs, how much of that is done. */
  downloadedPercentage: number;
  /** The download is complete, and is being unpacked and set up. */
  installing: boolean;
  /** It came to nothing, or stands still: the user may start it again. */
  failed?: boolean;
}

export const isComplete = (progress: DownloadProgress | undefined) =>
  progress !== undefined && progress.downloadedPercentage >= 100 && !progress.installing && !progress.failed;
