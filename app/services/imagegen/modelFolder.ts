import { APP_DATA_PATH } from '../../config/folders.ts';

/** Where the files of image models lie, each in a folder named by its id. */
export const SD_FOLDER = `${APP_DATA_PATH}/sd`;

export const modelFolder = (id: string) => `${SD_FOLDER}/${id}`;
