/** Brings a file into the cloud's own file hub, over the storage service that the cloud names for it. */
import { Fault } from '../../contract/fault'
import { MimeUtil } from '../../service/mime'
import { log } from '../log'
import { file } from '../services'
import { CloudApiClient } from '../user'

interface UploadOption {
  /** Seconds that the cloud keeps the file. */
  alive?: number
  /** Without the point; none lets every file through. */
  allowExtensions?: string[]
  onProgress?: Progress
}

interface Prepared {
  exists?: boolean
  url?: string
  type: string
  uploadId: string
  /** The file's name in the storage. */
  path: string
  /** What the storage's client needs, with credentials that hold for this file and a short time. */
  config: Record<string, any>
}

/** Takes a share from 0 to 1. */
type Progress = (share: number) => void

type Store = (path: string, prepared: Prepared, onProgress: Progress) => Promise<void>

export const CloudUploader = {
  async upload(type: string, path: string, option: UploadOption = {}) {
    const { alive = 86_400, allowExtensions = [], onProgress = () => {} } = option
    const ext = file.ext(path)
    if (allowExtensions.length && !allowExtensions.includes(ext))
      throw new Fault(`file format not supported: .${ext}, expected ${allowExtensions.join('/')}`)
    const md5 = await MimeUtil.md5(path)
    const { data: prepared } = await CloudApiClient.post('member_data_hub/prepare', { type, md5, ext, alive })
    if (prepared.exists) return { success: true, exists: true, url: String(prepared.url) }
    if (!Object.hasOwn(stores, prepared.type)) throw new Fault('upload type not support')
    await stores[prepared.type](path, prepared, onProgress)
    const { data } = await CloudApiClient.post('member_data_hub/submit', { uploadId: prepared.uploadId })
    return { success: true, exists: false, url: String(data.url) }
  },
}

/** What is told of a failure: the clients' own errors carry the credentials. */
function failed(label: string, thrown: any): Fault {
  const reason = String(thrown?.message || thrown?.code || thrown)
  log.error(label, reason)
  return new Fault(reason)
}

/** Each takes the `endpoint` of a storage that does not stand at its vendor's usual address. */
async function uploadKodo(path: string, { config }: Prepared, onProgress: Progress) {
  const { default: qiniu } = await import('qiniu')
  const { endpoint, token, key } = config
  const hosts = endpoint && [new URL(endpoint).host]
  const zone = hosts && new qiniu.conf.Zone(hosts, hosts)
  const client = new qiniu.resume_up.ResumeUploader(new qiniu.conf.Config({ zone, useHttpsDomain: !zone }))
  const tell = (sent: number, total: number) => onProgress(sent / total)
  const extra = qiniu.resume_up.PutExtra.create(undefined, undefined, undefined, undefined, tell)
  const { data, resp } = await client.putFile(token, key, path, extra).catch((error: unknown) => {
    throw failed('Upload.kodoUploadError.2', error)
  })
  // A part that arrives damaged ends the upload with status 200, too, but without a key.
  if (resp.statusCode !== 200 || !data?.key) throw failed('Upload.kodoUploadError.1', `HTTP ${resp.statusCode}`)
}

async function uploadCos(path: string, { config, path: Key }: Prepared, onProgress: Progress) {
  const { default: COS } = await import('cos-nodejs-sdk-v5')
  const { endpoint, bucket, region, TmpSecretId, TmpSecretKey, SecurityToken, StartTime, ExpiredTime } = config
  const client = new COS({
    ...(endpoint && { Domain: new URL(endpoint).host, Protocol: new URL(endpoint).protocol }),
    getAuthorization: (_option, take) =>
      take({ TmpSecretId, TmpSecretKey, SecurityToken, StartTime, ExpiredTime, ScopeLimit: true }),
  })
  const file = { Bucket: bucket, Region: region, Key, FilePath: path }
  await client.sliceUploadFile({ ...file, onProgress: ({ percent }) => onProgress(percent) }).catch(error => {
    throw failed('Upload.cosUploadError', error)
  })
}

async function uploadOss(path: string, { config, path: name }: Prepared, onProgress: Progress) {
  const { default: OSS } = await import('ali-oss')
  const { endpoint, region, bucket, accessKeyId, accessKeySecret, securityToken: stsToken } = config
  const place = endpoint ? { endpoint, cname: true } : { region, secure: true }
  const client = new OSS({ ...place, bucket, accessKeyId, accessKeySecret, stsToken })
  const { res } = await client.multipartUpload(name, path, { progress: onProgress }).catch(error => {
    throw failed('Upload.OssUploadError', error)
  })
  if (res.status !== 200) throw failed('Upload.OssUploadError', `HTTP ${res.status}`)
}

const stores: Record<string, Store> = { QiniuKodo: uploadKodo, QcloudCos: uploadCos, AliyunOss: uploadOss }
