/** Of the local network, unless the user has chosen another one. */
export const DEFAULT_WEB_PORT = 8321;

/** How other devices of the local network reach this program. */
export interface WebAccessInfo {
  enabled: boolean;
  port: number;
  urls: string[];
  httpsPort: number;
  httpsUrls: string[];
  apkUrl: string | null;
}

export interface PastedImage {
  fileName: string;
  url: string;
  width: number;
  height: number;
}

/** A pasted picture with all that it consists of. */
export interface StoredPicture {
  name: string;
  /** As `image/png`. */
  type: string;
  /** In base64. */
  data: string;
}

/** Where a file lies on the host's computer, for a channel that takes it as it is. */
export type FilePath = string & { readonly isFilePath?: true };

/** A document that the user chose, in the file dialog or by uploading it from a browser. */
export interface PickedFile {
  filepath: FilePath;
  filename: string;
  file_type: string;
  file_size: number;
}
