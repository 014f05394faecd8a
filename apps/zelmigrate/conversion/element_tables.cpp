#include "apps/zelmigrate/conversion/element_tables.h"

#include <span>

#include "kernel/text/text.h"

namespace migration {

namespace {

struct Translation {
  std::string_view old_name;
  std::string_view new_names;
};

constexpr Translation MIGAddressElementTable[] = {
    {"PERS", "N23 N21 N22 N11"},
    {"ORGA", "O11"},
    {"COUN", "L11"},
    {"POBO", "B11"},
    {"USR4", ""},
    {"SUBP", "P22 P21"},
    {"TOWN", "L21"},
    {"OUTP", "C111"},
    {"NAME", "P12"},
    {"NUMB", "P11"},
    {"DEPT", "S21"},
    {"THOR", "S11"},
    {"DDPL", "L41"},
    {"DEPL", "L31"},
    {"POST", "C11"},
    {"INPO", "C112"},
};

constexpr Translation MIGAddenzaElementTable[] = {
    {"DPSX.DPS", "A11"},
    {"GRID", "GBRGRD.RawEast GBRGRD.RawNorth"},
    {"GRID.Easting", "GBRGRD.RawEast"},
    {"GRID.Northing", "GBRGRD.RawNorth"},
    {"DBPM", ""},
    {"DBPM.MatchCode", ""},
    {"DBPM.MatchDesc", ""},
    {"WARD", "GBRGOV.WardCode GBRGOV.WardName"},
    {"WARD.WardCode", "GBRGOV.WardCode"},
    {"WARD.WardName", "GBRGOV.WardName"},
    {"ACOR", "GBRACR.TypeCode GBRACR.TypeName"},
    {"ACOR.AcornType", "GBRACR.TypeCode"},
    {"ACOR.Description", "GBRACR.TypeName"},
    {"ADDP", "GBROSC.OSEasting GBROSC.OSNorthing"},
    {"ADDP.OSAPR", "GBROSP.OSAPR"},
    {"ADDP.Easting", "GBROSC.OSEasting"},
    {"ADDP.Northing", "GBROSC.OSNorthing"},
    {"ADDP.SeedType", "GBROSP.OSStructType"},
    {"ADDP.PosQual", "GBROSP.OSPositionAccuracy"},
    {"ADDP.PhysStatus", "GBROSP.OSPhysicalStatus"},
    {"ADDP.MatchStatus", "GBROSP.OSMatchStatus"},
    {"ADDP.APChgeDate", "GBROSP.OSPostalAddrTOIDVerDate"},
    {"ADDP.RMChgeDate", "GBROSP.RMPostalAddrDate"},
    {"AKEY", "GBRPDP.AddrKey GBRPDP.Type GBRPDP.OrgKey"},
    {"AKEY.AddressKey", "GBRPDP.AddrKey"},
    {"AKEY.DPType", "GBRPDP.Type"},
    {"AKEY.OrgKey", "GBRPDP.OrgKey"},
    {"TYPE", "GBRPDP.Type"},
    {"TYPE.DPType", "GBRPDP.Type"},
    {"CDPT",
     "GBRCPT.PQI GBRCPT.POBox GBRCPT.DPCount GBRCPT.DPSMatchPQI GBRCPT.DPsDom GBRCPT.DPsNonDom "
     "GBRCPT.DPsPOBox GBRCPT.APsMatchPAF GBRCPT.DPsNotOnPAF GBRCPT.Easting GBRCPT.Northing"},
    {"CDPT.PosQualInd", "GBRCPT.PQI"},
    {"CDPT.POBoxInd", "GBRCPT.POBox"},
    {"CDPT.TotDPs", "GBRCPT.DPCount"},
    {"CDPT.PosQualIndDPs", "GBRCPT.DPSMatchPQI"},
    {"CDPT.DomestDPs", "GBRCPT.DPsDom"},
    {"CDPT.NonDomestDPs", "GBRCPT.DPsNonDom"},
    {"CDPT.POBoxDPs", "GBRCPT.DPsPOBox"},
    {"CDPT.MatchedAddrPrem", "GBRCPT.APsMatchPAF"},
    {"CDPT.UnmatchedDPs", "GBRCPT.DPsNotOnPAF"},
    {"CDPT.Easting", "GBRCPT.Easting"},
    {"CDPT.Northing", "GBRCPT.Northing"},
    {"MNAD.DeliverPointAlias", "GBRGSA.DelPntAlias"},
    {"MNAD.SubBuild", "GBRGSA.SubBld"},
    {"MNAD.BuildName", "GBRGSA.BldName"},
    {"MNAD.BuildNum", "GBRGSA.BldNum"},
    {"MNAD.DepStreet", "GBRGSA.DepSt"},
    {"MNAD.PrincStreet", "GBRGSA.PrinSt"},
    {"MNAD.DoubleDepLoc", "GBRGSA.DDepLoc"},
    {"MNAD.DepLoc", "GBRGSA.DepLoc"},
    {"MNAD.PostTown", "GBRGSA.PTown"},
    {"MNAD.County", "GBRGSA.Cnty"},
    {"MNAD.Outcode", "GBRGSA.OCode"},
    {"MNAD.Incode", "GBRGSA.ICode"},
    {"MNUM", "GBRGMN.MNum GBRGMN.MSerialNum GBRGMN.MLargeSiteNum"},
    {"MNUM.M-Number", "GBRGMN.MNum"},
    {"MNUM.Serial-Number", "GBRGMN.MSerialNum"},
    {"MNUM.LargeSiteNumber", "GBRGMN.MLargeSiteNum"},
    {"MOSC", "GBRMOS.TypeName GBRMOS.TypeCode"},
    {"MOSC.Description", "GBRMOS.TypeName"},
    {"MOSC.MosaicCode", "GBRMOS.TypeCode"},
    {"MPAD.AddrLine1", "GBRESA.AddrLine1"},
    {"MPAD.AddrLine2", "GBRESA.AddrLine2"},
    {"MPAD.AddrLine3", "GBRESA.AddrLine3"},
    {"MPAD.AddrLine4", "GBRESA.AddrLine4"},
    {"MPAD.AddrLine5", "GBRESA.AddrLine5"},
    {"MPAD.AddrLine6", "GBRESA.AddrLine6"},
    {"MPAD.AddrLine7", "GBRESA.AddrLine7"},
    {"MPAD.AddrLine8", "GBRESA.AddrLine8"},
    {"MPAD.AddrLine9", "GBRESA.AddrLine9"},
    {"MPAD.Postcode", "GBRESA.PCode"},
    {"MPAN", "GBREMN.MNum"},
    {"MPAN.Mpan-Number", "GBREMN.MNum"},
    {"NHSC", "GBRHEL.AuthorityCode"},
    {"NHSC.H.A.Code", "GBRHEL.AuthorityCode"},
    {"NHSC.H.A.Name", "GBRHEL.AuthorityName"},
    {"PCLH", "GBRHEL.PCLHCode GBRHEL.PCLHName"},
    {"PCLH.PCLHCode", "GBRHEL.PCLHCode"},
    {"PCLH.PCLHInfo", "GBRHEL.PCLHName"},
    {"PARL", "GBRWPT.ConstitCode GBRWPT.ConstitName"},
    {"PARL.ConstitCode", "GBRWPT.ConstitCode"},
    {"PARL.ConstitName", "GBRWPT.ConstitName"},
    {"PCMP", "GBRWPT.ConstitCode GBRWPT.MPName GBRWPT.Party"},
    {"PCMP.ConstitCode", "GBRWPT.ConstitCode"},
    {"PCMP.MPName", "GBRWPT.MPName"},
    {"PCMP.Party", "GBRWPT.Party"},
    {"LACD", "GBRGOV.LACode GBRGOV.LAName"},
    {"LACD.L.A.Code", "GBRGOV.LACode"},
    {"LACD.L.A.Name", "GBRGOV.LAName"},
    {"LEAC", "GBRGOV.LEACode GBRGOV.LEAName"},
    {"LEAC.L.E.A.Code", "GBRGOV.LEACode"},
    {"LEAC.L.E.A.Name", "GBRGOV.LEAName"},
    {"ECPC", "GBRGOV.EERCode GBRGOV.EERName"},
    {"ECPC.RegionCode", "GBRGOV.EERCode"},
    {"ECPC.RegionName", "GBRGOV.EERName"},
    {"DTOB", "GBRNDB.Date"},
    {"DTOB.Date", "GBRNDB.Date"},
    {"IRES", "GBRNLR.Years"},
    {"IRES.Years", "GBRNLR.Years"},
    {"INSC", "GBRNSC.SourceCode GBRNSC.SourceName GBRNSC.Verified"},
    {"INSC.Code", "GBRNSC.SourceCode"},
    {"INSC.Source", "GBRNSC.SourceName"},
    {"INSC.Verified", "GBRNSC.Verified"},
    {"DBDN", "GBRBDN.DUNS"},
    {"DBDN.DunsNum", "GBRBDN.DUNS"},
    {"DBTL", "GBRBTF.TelNum"},
    {"DBTL.TelNum", "GBRBTF.TelNum"},
    {"DBFX", "GBRBRF.FaxNum"},
    {"DBFX.FaxNum", "GBRBRF.FaxNum"},
    {"DBEM", "GBRBEM.EmpCount"},
    {"DBEM.SiteTotal", "GBRBEM.EmpCount"},
    {"DBLC", "GBRBLC.Code GBRBLC.Description"},
    {"DBLC.LocCode", "GBRBLC.Code"},
    {"DBLC.LocDesc", "GBRBLC.Description"},
    {"DBS1", "GBRBSC.US72Code GBRBSC.US72Desc"},
    {"DBS1.US72Code", "GBRBSC.US72Code"},
    {"DBS1.US72Desc", "GBRBSC.US72Desc"},
    {"DBS2", "GBRBSC.US87Code GBRBSC.US87Desc"},
    {"DBS2.US87Code", "GBRBSC.US87Code"},
    {"DBS2.US87Desc", "GBRBSC.US87Desc"},
    {"DBS3", "GBRBSC.UK80Code GBRBSC.UK80Desc"},
    {"DBS3.UK80Code", "GBRBSC.UK80Code"},
    {"DBS3.UK80Desc", "GBRBSC.UK80Desc"},
    {"DBS4", "GBRBSC.UK92Code GBRBSC.UK92Desc"},
    {"DBS4.UK92Code", "GBRBSC.UK92Code"},
    {"DBS4.UK92Desc", "GBRBSC.UK92Desc"},
};

std::optional<std::string_view> Translate(std::span<const Translation> table,
                                          std::string_view old_name) {
  for (const Translation& row : table) {
    if (kernel::EqualNoCase(row.old_name, old_name)) return row.new_names;
  }
  return std::nullopt;
}

}  // namespace

std::optional<std::string_view> NewAddressElements(std::string_view token) {
  return Translate(MIGAddressElementTable, token.substr(0, kOldCodeLength));
}

std::optional<std::string_view> NewAddenzaItems(std::string_view token) {
  return Translate(MIGAddenzaElementTable, token);
}

}  // namespace migration
