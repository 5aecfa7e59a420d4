/*
 * Makes short-lived certificates by running openssl in a temporary folder, and registers an
 * authority in the NSS database of a home folder with certutil. The `authority` text that the
 * first function returns is what the second one takes, while key and certificate go to the server.
 */
import { execFile } from "node:child_process";
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import type { Certificate } from "@dev-server/options";

const run = promisify(execFile);

/**
 * Creates a certificate for loopback, issued by a temporary authority. Needs the programs openssl
 * and certutil.
 */
export async function makeCertificate(
  address = "127.0.0.1",
): Promise<Certificate & { authority: string }> {
  const folder = await mkdtemp(join(tmpdir(), "chat-tls-"));
  const path = (name: string) => join(folder, name);
  const openssl = (...args: string[]) => run("openssl", args, { cwd: folder });
  const key = ["-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-nodes"];
  try {
    // The signing step below reads this file. Node compares an IP address only with the
    // alternative names, so without this entry a client would reject the certificate.
    await writeFile(path("names"), `subjectAltName=IP:${address},DNS:localhost\n`);
    // The order matters: this self-signed authority and its key sign the server's request in the
    // third call, and the second call makes that request.
    await openssl(
      ...["req", "-x509", ...key, "-days", "2", "-subj", "/CN=Chat test authority"],
      ...["-keyout", "authority.key", "-out", "authority.pem"],
    );
    await openssl(
      ...["req", ...key, "-subj", "/CN=localhost", "-keyout", "server.key", "-out", "server.csr"],
    );
    await openssl(
      ...["x509", "-req", "-days", "2", "-in", "server.csr", "-extfile", "names"],
      ...["-CA", "authority.pem", "-CAkey", "authority.key", "-CAcreateserial"],
      ...["-out", "server.pem"],
    );
    const read = (name: string) => readFile(path(name), "utf8");
    const [authority, serverKey, cert] = await Promise.all([
      read("authority.pem"),
      read("server.key"),
      read("server.pem"),
    ]);
    return { authority, key: serverKey, cert };
  } finally {
    // Runs after the texts have been read, and also when openssl fails, so no private key stays on
    // the disk.
    await rm(folder, { recursive: true, force: true });
  }
}

/**
 * Makes browsers with this home folder trust the authority, so that tests needn't switch
 * certificate checks off.
 */
export async function trustIn(home: string, authority: string): Promise<void> {
  const database = join(home, ".pki", "nssdb");
  await mkdir(database, { recursive: true });
  const file = join(database, "authority.pem");
  await writeFile(file, authority);
  const certutil = (...args: string[]) => run("certutil", ["-d", `sql:${database}`, ...args]);
  // The database has to exist before a certificate can be added. The empty password keeps certutil
  // from asking for one.
  await certutil("-N", "--empty-password");
  await certutil("-A", "-n", "Chat test authority", "-t", "C,,", "-i", file);
  await rm(file);
}
