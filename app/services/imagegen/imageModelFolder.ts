import { APP_DATA_PATH } from '../../config/folders.ts';

/** Contains a folder for each image model, with its id as the name. */
export const SD_FOLDER = `${APP_DATA_PATH}/sd`;

export const modelFolder = (id: string) => `${SD_FOLDER}/${id}`;
